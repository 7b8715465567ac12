/*
 * Sorts the errors of a native passkey attempt by the text of their message. One function decides
 * whether the web page is tried next, the other gives the text for the log, and both use the same
 * pattern for a refusal by the backend.
 */
import { settings } from '@/constants/settings'
import { messageOf } from '@/utils/errors'

const REFUSED_BY_BACKEND = /verification failed|credential verification|webauthn_verification_failed/i
const DEVICE_CANNOT =
  /notconfigured|noconfig|no ?credentials|not ?supported|unsupported|credential provider|no create options/i
const DOMAIN_NOT_LINKED = /securityerror|assetlinks|digital asset|cannot be validated/i

/** Whether the web page may succeed where the device has not. Who has cancelled is not asked again. */
export function shouldFallbackFromNativePasskeyError(failure: unknown): boolean {
  const message = messageOf(failure)
  // Tested first, because a message such as "UserCancelled: unsupported" also matches a reason
  // below and would open a page after the user had said no.
  if (/cancel/i.test(message)) return false
  return [REFUSED_BY_BACKEND, DEVICE_CANNOT, DOMAIN_NOT_LINKED].some((reason) => reason.test(message))
}

/** For the log. */
export function getNativePasskeySetupMessage(failure: unknown): string {
  const message = messageOf(failure)
  if (!REFUSED_BY_BACKEND.test(message)) return message
  const { hostname, origin } = new URL(settings.businessWebUrl)
  return (
    `Supabase rejected the passkey credential. Configure its passkeys with the relying party id ${hostname}, ` +
    `the origin ${origin} and the android:apk-key-hash origin that this app logs.`
  )
}
