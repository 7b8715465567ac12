import { createStore } from 'zustand/vanilla'

export interface AlertButton {
  text: string
  onPress?: () => void
  style?: 'default' | 'cancel' | 'destructive'
}

export interface QueuedAlert {
  id: number
  title: string
  message?: string
  buttons: AlertButton[]
}

/** Alerts that wait for an answer, the oldest first. */
export const alertQueue = createStore<{ alerts: QueuedAlert[] }>(() => ({ alerts: [] }))

let lastId = 0

export function queueAlert(title: string, message?: string, buttons: AlertButton[] = []) {
  const alert = { id: ++lastId, title, message, buttons: buttons.length ? buttons : [{ text: 'OK' }] }
  alertQueue.setState(({ alerts }) => ({ alerts: [...alerts, alert] }))
}

/** Each alert is answered once, however fast its buttons are tapped. */
export function answerAlert(id: number, button: AlertButton) {
  const { alerts } = alertQueue.getState()
  if (!alerts.some((alert) => alert.id === id)) return
  alertQueue.setState({ alerts: alerts.filter((alert) => alert.id !== id) })
  button.onPress?.()
}

/** Answers every waiting question that can be cancelled, as Back does. The others go on waiting. */
export function leaveQuestions() {
  for (const { id, buttons } of alertQueue.getState().alerts) {
    const wayOut = buttons.find(({ style }) => style === 'cancel')
    if (wayOut) answerAlert(id, wayOut)
  }
}

/**
 * Whether the buttons only close the alert. Only such an alert may show above the PIN pad: with any other, a
 * passer-by could act for the operator.
 */
export const isMereNotice = ({ buttons }: QueuedAlert): boolean => buttons.every(({ onPress }) => !onPress)

/** Where the PIN pad stands. It covers an alert that was there before it. */
export const pinPad = createStore<'away' | 'rising' | 'shown'>(() => 'away')
