import type { showAlert } from '@/services/platform/device/alert'
import { getCachedUserId } from '@/services/platform/database/engine'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'

// A cashier who has not read that a sale is already paid would charge it again. So such a notice comes back after a
// restart, until somebody presses "OK".

type Notice = [title: string, message: string]

const key = () => scopedStorageKey('payment-notices', getCachedUserId())
const listUnread = () => kvStorage.getList<Notice>(key())

function keepUnread(notices: Notice[]): void {
  if (notices.length > 0) kvStorage.setJSON(key(), notices)
  else kvStorage.remove(key())
}

/** Since the app was started. */
const shown = new Set<string>()

function show(alert: typeof showAlert, [title, message]: Notice): void {
  shown.add(message)
  alert(title, message, [
    { text: 'OK', onPress: () => keepUnread(listUnread().filter((notice) => notice[1] !== message)) },
  ])
}

export function tellUntilRead(alert: typeof showAlert, title: string, message: string): void {
  keepUnread([...listUnread(), [title, message]])
  show(alert, [title, message])
}

/** Shows the notices that nobody has read before the app was restarted. */
export function tellUnread(alert: typeof showAlert): void {
  for (const notice of listUnread()) if (!shown.has(notice[1])) show(alert, notice)
}
