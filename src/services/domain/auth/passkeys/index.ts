/*
 * Signs in with a passkey, and registers, lists and deletes them. Sign-in and registration share
 * one path: the device is tried first, and the web page follows when the device has no support or
 * fails for a reason that the page may overcome. Listing and deletion go straight to the backend
 * client and throw its error.
 */
import type { PasskeyListItem } from '@supabase/supabase-js'

import { supportsNativeAndroidPasskeys } from '@/services/platform/device/passkeys'
import { supabase } from '@/services/platform/supabase'

import { getNativePasskeySetupMessage, shouldFallbackFromNativePasskeyError } from './failures'
import { registerNativeAndroidPasskey, signInWithNativeAndroidPasskey } from './native'
import {
  canUsePasskeyBrowserFallback,
  getPasskeyRegistrationUrl,
  getPasskeySignInUrl,
  type OnCallbackUrl,
  runBrowserPasskeyFlow,
} from './web-pages'

export type Passkey = Pick<PasskeyListItem, 'id'> & Partial<PasskeyListItem>

export interface PasskeyFlowResult {
  completed: boolean
  openedBrowser: boolean
  /**
   * Set only when the device did the work; a result from the web page leaves it out.
   */
  usedNative?: boolean
}

export const PASSKEYS_UNAVAILABLE =
  'Passkeys need an Android device or the business web site, which is not set up.'

export const canUsePasskeys = (): boolean => supportsNativeAndroidPasskeys() || canUsePasskeyBrowserFallback()

interface Flow {
  name: string
  onDevice: () => Promise<void>
  /**
   * A function, so that the address is built only once the page is needed. Without a business web
   * site, building it would throw.
   */
  getPage: () => string
  onCallbackUrl?: OnCallbackUrl
}

/** On the device where that works, else on the business web site. */
async function runFlow({ name, onDevice, getPage, onCallbackUrl }: Flow): Promise<PasskeyFlowResult> {
  if (!canUsePasskeys()) throw new Error(PASSKEYS_UNAVAILABLE)
  if (supportsNativeAndroidPasskeys()) {
    try {
      await onDevice()
      return { completed: true, openedBrowser: false, usedNative: true }
    } catch (error) {
      // With no web site to turn to, or after a cancellation, the caller gets the device's own
      // error.
      if (!canUsePasskeyBrowserFallback() || !shouldFallbackFromNativePasskeyError(error)) throw error
      console.warn(
        `[Passkey] Native Android ${name} failed; falling back to browser.`,
        getNativePasskeySetupMessage(error),
      )
    }
  }
  // `completed` is false when the browser comes back without an address or with a refusal.
  return { completed: await runBrowserPasskeyFlow(getPage(), onCallbackUrl), openedBrowser: true }
}

export const signInWithPasskey = ({
  email,
  onCallbackUrl,
}: { email?: string; onCallbackUrl?: OnCallbackUrl } = {}) =>
  runFlow({
    name: 'sign-in',
    onDevice: signInWithNativeAndroidPasskey,
    getPage: () => getPasskeySignInUrl(email),
    onCallbackUrl,
  })

export const registerPasskey = ({ onCallbackUrl }: { onCallbackUrl?: OnCallbackUrl } = {}) =>
  runFlow({
    name: 'registration',
    onDevice: registerNativeAndroidPasskey,
    getPage: getPasskeyRegistrationUrl,
    onCallbackUrl,
  })

export async function listPasskeys(): Promise<Passkey[]> {
  const { data, error } = await supabase.auth.passkey.list()
  if (error) throw error
  // The service answers the list itself, or a record that holds it.
  const list = Array.isArray(data) ? data : (data as { passkeys?: unknown } | null)?.passkeys
  // Any other shape counts as no passkeys, so a caller can loop over the result without a check.
  return Array.isArray(list) ? list : []
}

export async function deletePasskey(passkeyId: string): Promise<void> {
  const { error } = await supabase.auth.passkey.delete({ passkeyId })
  if (error) throw error
}
