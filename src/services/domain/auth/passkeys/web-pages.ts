/*
 * Takes a passkey ceremony to the business web site. The page's address carries the app's return
 * address, the browser opens it, and the parameters of the address that comes back tell the
 * outcome.
 */
import { settings } from '@/constants/settings'
import { createAuthRedirectUrl, getAuthParamsFromUrl } from '@/services/domain/auth/redirects'
import { openAuthSession } from '@/services/platform/device/auth-browser'

/** Takes the address with which the browser returns to the app. */
export type OnCallbackUrl = (url: string) => Promise<unknown>

export const canUsePasskeyBrowserFallback = (): boolean => Boolean(settings.businessWebUrl)

function appendPasskeyCallbackParams(
  page: URL,
  callback: string,
  extra: Record<string, string | undefined> = {},
): string {
  const returns = { redirect_to: callback, return_to: callback, app_redirect_to: callback }
  const params: typeof extra = { ...returns, source: 'zolva-pos', platform: 'android', ...extra }
  for (const [name, value] of Object.entries(params)) {
    if (value?.trim()) page.searchParams.set(name, value.trim())
  }
  return page.toString()
}

/**
 * The paths start with "/", so they replace any path that the setting itself has.
 */
const pageAt = (path: string) => new URL(path, settings.businessWebUrl)

export const getPasskeyRegistrationUrl = (): string =>
  appendPasskeyCallbackParams(pageAt('/passkey/register'), createAuthRedirectUrl())

export const getPasskeySignInUrl = (email?: string): string =>
  appendPasskeyCallbackParams(pageAt('/passkey/sign-in'), createAuthRedirectUrl(), { email })

/** True when the page has come to its end without a refusal. */
export async function runBrowserPasskeyFlow(page: string, onCallbackUrl?: OnCallbackUrl): Promise<boolean> {
  const url = await openAuthSession(page, createAuthRedirectUrl())
  // Without a return address there is nothing to hand on, so the callback is not called.
  if (!url) return false
  // Awaited, so an error in the callback fails the whole flow.
  await onCallbackUrl?.(url)
  const params = getAuthParamsFromUrl(url)
  return !params.has('error') && !params.has('error_description')
}
