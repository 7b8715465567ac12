/*
 * Runs the two passkey ceremonies on the device. Each takes a challenge from the backend, has the
 * bridge answer it, and sends the credential back under the same challenge id. A step that fails
 * throws, so a normal return means that the backend has accepted the credential. The choice of the
 * web page afterwards rests on the text of these errors, so their wording matters.
 */
import { loadNativePasskeyModule, type PasskeyBridge } from '@/services/platform/device/passkeys'
import { supabase } from '@/services/platform/supabase'
import { parseJsonRecord } from '@/utils/json'

// The backend client and the bridge each declare WebAuthn's JSON records for themselves: hence the casts.

const NO_CREDENTIAL = 'Android Credential Manager did not return a passkey credential.'

function openBridge(): PasskeyBridge {
  const bridge = loadNativePasskeyModule()
  if (!bridge) {
    throw new Error(
      'Native passkeys are not available in this build. Install a build that includes the native passkey module.',
    )
  }
  if (!bridge.isSupported()) throw new Error('Native passkeys are not supported on this Android device.')
  return bridge
}

/** The backend must be told to accept this origin, and only a credential shows it. */
function logNativeCredentialOrigin(kind: string, clientDataJSON: string): void {
  let text: string
  try {
    // `atob` reads plain base64, so "-" and "_" are turned back into "+" and "/", and the text is
    // filled up with "=" to a multiple of 4: 6 characters become 8.
    const base64 = clientDataJSON.replaceAll('-', '+').replaceAll('_', '/')
    text = atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, '='))
  } catch {
    // The origin is only for the log, so data that cannot be decoded must not stop the ceremony.
    return
  }
  console.warn(`[Passkey] Native Android ${kind} origin:`, parseJsonRecord(text)?.origin ?? text)
}

/**
 * Works on copies, so the object that came from the bridge keeps its helper.
 */
function stripCreationResponseHelpers<Created extends { response: { getPublicKey?: unknown } }>(
  credential: Created,
) {
  const { getPublicKey: _, ...response } = credential.response
  return { ...credential, response }
}

export async function registerNativeAndroidPasskey(): Promise<void> {
  const bridge = openBridge()
  const { data, error } = await supabase.auth.passkey.startRegistration()
  if (error) throw error
  // Both are needed: the options go to the device, and the id ties its answer to this challenge.
  if (!data?.options || !data.challenge_id)
    throw new Error('Supabase did not return passkey registration options.')

  const credential = await bridge.create(data.options as never)
  if (!credential) throw new Error(NO_CREDENTIAL)
  // Logged before the verification, so that the origin can be read even when the backend then
  // refuses the credential.
  logNativeCredentialOrigin('registration', credential.response.clientDataJSON)

  const verified = await supabase.auth.passkey.verifyRegistration({
    challengeId: data.challenge_id,
    credential: stripCreationResponseHelpers(credential) as never,
  })
  if (verified.error) throw verified.error
}

/** The backend client then holds the session, and announces it. */
export async function signInWithNativeAndroidPasskey(): Promise<void> {
  const bridge = openBridge()
  const { data, error } = await supabase.auth.passkey.startAuthentication()
  if (error) throw error
  if (!data?.options || !data.challenge_id)
    throw new Error('Supabase did not return passkey authentication options.')

  const credential = await bridge.get(data.options as never)
  if (!credential) throw new Error(NO_CREDENTIAL)
  logNativeCredentialOrigin('authentication', credential.response.clientDataJSON)

  const verified = await supabase.auth.passkey.verifyAuthentication({
    challengeId: data.challenge_id,
    credential: credential as never,
  })
  if (verified.error) throw verified.error
}
