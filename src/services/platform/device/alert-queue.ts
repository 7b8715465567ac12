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

/** Answers the waiting questions as Back does. Those that cannot be left so go on waiting. */
export function leaveQuestions() {
  for (const { id, buttons } of alertQueue.getState().alerts) {
    const wayOut = buttons.find(({ style }) => style === 'cancel')
    if (wayOut) answerAlert(id, wayOut)
  }
}

/** Only such an alert may rise above the PIN pad: any other would let a passer-by act for the operator. */
export const isMereNotice = ({ buttons }: QueuedAlert): boolean => buttons.every(({ onPress }) => !onPress)

/** The PIN pad, which covers an alert that was there before it. */
export const pinPad = createStore<'away' | 'rising' | 'shown'>(() => 'away')
