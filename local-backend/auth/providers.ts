/*
 * Answers the requests about outside identity providers and passkeys with refusals, and reports
 * the matching settings, in which email is the one sign-in method switched on.
 */
import { textOf, type Handler } from './call'
import { AuthError, invalid } from './errors'

const ISSUERS: Record<string, string> = {
  google: 'https://accounts.google.com',
  apple: 'https://appleid.apple.com',
}

/** No identity provider is set up on a development machine. */
export const signInWithIdToken: Handler = async ({ body }) => {
  const provider = textOf(body.provider)
  // "google" is reported by its issuer address, while a name that is not in the table appears as
  // the client sent it.
  const message = `Provider (issuer "${ISSUERS[provider] ?? provider}") is not enabled`
  throw new AuthError(400, 'provider_disabled', message)
}

export const startProviderSignIn: Handler = async () => {
  throw invalid('Unsupported provider: provider is not enabled')
}

export const refusePasskeys: Handler = async () => {
  throw new AuthError(404, 'passkey_disabled', 'Passkeys are disabled')
}

export const getSettings: Handler = async () => ({
  external: { email: true, phone: false, google: false, apple: false, anonymous_users: false },
  disable_signup: false,
  mailer_autoconfirm: false,
  phone_autoconfirm: false,
  sms_provider: '',
  saml_enabled: false,
})
