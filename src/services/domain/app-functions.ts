import { router } from 'expo-router'
import { Colors } from '@/constants/Colors'
import { showAlert } from '@/services/platform/device/alert'
import { openToast, type ToastHandle, type ToastText } from '@/services/platform/device/toast'
import { requestTrackingPermission } from '@/services/platform/device/tracking'
import { appEvents } from '@/services/platform/events'

const SHORT_MS = 2500
const LONG_MS = 5000
const GLANCE_MS = 800

let lastNotice: { toast: ToastHandle; shownAt: number } | undefined

/**
 * `color` is for errors only. Toasts cover the content: a notice ends early when the next one comes, but an error stays
 * for its whole time.
 */
export function showToast(message: ToastText, isError = false, color?: string): ToastHandle {
  if (isError) return openToast(message, { duration: LONG_MS, backgroundColor: color })
  if (lastNotice && Date.now() - lastNotice.shownAt >= GLANCE_MS) lastNotice.toast.hide()
  lastNotice = { toast: openToast(message, { duration: SHORT_MS }), shownAt: Date.now() }
  return lastNotice.toast
}

export const showFailure = (text: string): ToastHandle => showToast(text, true, Colors.light.error)

appEvents.on('STAFF_NOTICE', (text) => void showToast(text, true))
// The change may be hours old, so nobody expects this: a toast could be overlooked.
appEvents.on('EDIT_GIVEN_UP', (text) => showAlert('Change not saved', text))

/** A screen opened by a link or reloaded in a browser has nothing behind it: it leaves to the start. */
export const handleBack = () => (router.canGoBack() ? router.back() : router.replace('/'))

export async function getUserTrackingPermission(): Promise<boolean> {
  return (await requestTrackingPermission()) === 'granted'
}

/** Links from the backend carry their parameters behind "#": here they read as query parameters. */
export const parseSupabaseUrl = (url: string) => new URL(url.replace('#', '?'))
