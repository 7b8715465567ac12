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
        // One that gave way to its own repetition has not been answered.
        if (shown === dialog) answerAlert(id, wayOut)
      },
    },
  )
}

function showAgain() {
  const [first] = alertQueue.getState().alerts
  if (first && (pinPad.getState() === 'away' || isMereNotice(first))) show(first)
}

// A second system alert would dismiss the first, unread: each waits for the answer to the one before.
alertQueue.subscribe(({ alerts: [first] }) => {
  if (first && first.id !== shown?.id) show(first)
})

// React Native drops an alert that comes while the app is paused, without a word: all later ones would wait for it.
onAppStateChange((isInForeground) => {
  if (isInForeground) showAgain()
})

// Android's windows lie in the order in which they were opened.
pinPad.subscribe((state) => {
  if (state !== 'rising') showAgain()
})

/** A short text with up to three buttons ("OK" when none are given), answered before anything else. */
export const showSystemAlert = (title: string, message?: string, buttons?: AlertButton[]): void =>
  queueAlert(title, message, buttons)
