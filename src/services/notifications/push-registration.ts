import { showAlert } from '@/services/platform/device/alert'
import { canReceivePush, getPushToken } from '@/services/platform/device/notifications'
import { kvStorage } from '@/services/platform/kv-storage'
import { mayBeOnline } from '@/services/platform/online'
import { getPushRelayAddress } from '@/services/platform/push-relay'
import { supabase } from '@/services/platform/supabase'
import { useNotificationSettingsStore } from '@/store/useNotificationSettingsStore'
import { withTimeLimit } from '@/utils/time'

import { ensurePermission } from './permission'

/** Kept on the device: a run that began offline has no token, and must still take its row away at sign-out. */
const TOKEN_KEY = 'pos-push-token'
const REMOVAL_WAIT_MS = 3000

let lastWrite: Promise<unknown> = Promise.resolve()

/** This device's push token. There is none without the permission, in an emulator or in a browser. */
export async function registerForPushNotificationsAsync(): Promise<string | undefined> {
  if (!canReceivePush()) return void console.log('Must use physical device for Push Notifications')
  if (!(await ensurePermission())) return void showAlert('Failed to get push token for push notification!')
  const token = await getPushToken()
  kvStorage.setString(TOKEN_KEY, token)
  return token
}

/** Has the account's pushes sent to this device, if it has registered; they replace another account's. */
export async function storePushToken(userId: string): Promise<void> {
  const token = kvStorage.getString(TOKEN_KEY)
  if (!token) return
  const row = { user_id: userId, token, platform: 'android', updated_at: new Date().toISOString() }
  const write = Promise.resolve(supabase.from('pos_push_tokens').upsert(row, { onConflict: 'token' }))
  lastWrite = write
  const { error } = await write
  if (error) console.warn('[POS Push] Failed to store token', error)
}

/** For the sign-out, while the session still holds. It neither fails nor holds the sign-out up for long. */
export async function removePushToken(): Promise<void> {
  const token = kvStorage.getString(TOKEN_KEY)
  if (!token || !(await mayBeOnline())) return
  // A write still on its way would bring the row back.
  const removal = lastWrite.then(() => supabase.from('pos_push_tokens').delete().eq('token', token))
  const { error } = await withTimeLimit(removal, REMOVAL_WAIT_MS, () => ({ error: 'No answer in time' }))
  if (error) console.warn('[POS Push] Failed to remove token', error)
}

/** A test message. Its arrival is the only answer. */
export async function sendPushNotification(to: string): Promise<void> {
  const isSilent = useNotificationSettingsStore.getState().sound === 'none'
  const message = {
    to,
    sound: isSilent ? undefined : 'default',
    title: 'Original Title',
    body: 'And here is the body!',
    data: { someData: 'goes here' },
  }
  await fetch(getPushRelayAddress(), {
    method: 'POST',
    headers: {
      Accept: 'application/json',
      'Accept-encoding': 'gzip, deflate',
      'Content-Type': 'application/json',
    },
    body: JSON.stringify(message),
  })
}
