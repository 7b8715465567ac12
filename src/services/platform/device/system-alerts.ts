import { Alert } from 'react-native'

import {
  type AlertButton,
  alertQueue,
  answerAlert,
  isMereNotice,
  pinPad,
  queueAlert,
  type QueuedAlert,
} from './alert-queue'
import { onAppStateChange } from './app-state'

let shown: { id: number } | undefined

function show({ id, title, message, buttons }: QueuedAlert) {
  const dialog = { id }
  shown = dialog
  const wayOut = buttons.find(({ style }) => style === 'cancel') ?? { text: '' }
  // eslint-disable-next-line no-restricted-properties -- this is what everybody else uses in its place
  Alert.alert(
    title,
    message,
    buttons.map((button) => ({ ...button, onPress: () => answerAlert(id, button) })),
    {
      cancelable: false,
      onDismiss() {
        // An alert that `showAgain` has replaced by itself was not answered.
        if (shown === dialog) answerAlert(id, wayOut)
      },
    },
  )
}

function showAgain() {
  const [first] = alertQueue.getState().alerts
  if (first && (pinPad.getState() === 'away' || isMereNotice(first))) show(first)
}

// A second system alert would close the first one unread. So each waits until the one before is answered.
alertQueue.subscribe(({ alerts: [first] }) => {
  if (first && first.id !== shown?.id) show(first)
})

// React Native silently drops an alert that comes while the app is paused, and all later ones would wait for it.
onAppStateChange((isInForeground) => {
  if (isInForeground) showAgain()
})

// On Android the window opened last is on top. So an alert that may be above the PIN pad opens again after it.
pinPad.subscribe((state) => {
  if (state !== 'rising') showAgain()
})

/** A short text with up to three buttons, or "OK" alone. */
export const showSystemAlert = (title: string, message?: string, buttons?: AlertButton[]): void =>
  queueAlert(title, message, buttons)
