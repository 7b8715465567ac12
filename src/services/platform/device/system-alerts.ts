import { Alert } from 'react-native'

import { type AlertButton, alertQueue, answerAlert, queueAlert } from './alert-queue'

let shownId = 0

// A second system alert would dismiss the first, unread: each waits for the answer to the one before.
alertQueue.subscribe(({ alerts: [first] }) => {
  if (!first || first.id === shownId) return
  const { id, title, message, buttons } = first
  shownId = id
  const wayOut = buttons.find(({ style }) => style === 'cancel') ?? { text: '' }
  // eslint-disable-next-line no-restricted-properties -- this is what everybody else uses in its place
  Alert.alert(
    title,
    message,
    buttons.map((button) => ({ ...button, onPress: () => answerAlert(id, button) })),
    { cancelable: false, onDismiss: () => answerAlert(id, wayOut) },
  )
})

/** A short text with up to three buttons ("OK" when none are given), answered before anything else. */
export const showSystemAlert = (title: string, message?: string, buttons?: AlertButton[]): void =>
  queueAlert(title, message, buttons)
