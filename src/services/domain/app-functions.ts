import { router } from 'expo-router'
import { openToast, type ToastHandle, type ToastText } from '@/services/platform/device/toast'
import { requestTrackingPermission } from '@/services/platform/device/tracking'

const SHORT_MS = 2500
const LONG_MS = 5000

/** The colour is an error's background; other toasts keep the usual look. */
export function showToast(message: ToastText, isError = false, color?: string): ToastHandle {
  return openToast(message, isError ? { duration: LONG_MS, backgroundColor: color } : { duration: SHORT_MS })
}

/** A screen opened by a link or reloaded in a browser has nothing behind it: it leaves to the start. */
export const handleBack = () => (router.canGoBack() ? router.back() : router.replace('/'))

export async function getUserTrackingPermission(): Promise<boolean> {
  return (await requestTrackingPermission()) === 'granted'
}

/** Links from the backend carry their parameters behind "#": here they read as query parameters. */
export const parseSupabaseUrl = (url: string) => new URL(url.replace('#', '?'))
