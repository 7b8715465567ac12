import { Alert } from 'react-native'

import type { AlertButton } from './alert-queue'

export type { AlertButton }

/** A short text with up to three buttons ("OK" when none are given), answered before anything else. */
export function showAlert(title: string, message?: string, buttons?: AlertButton[]) {
  // eslint-disable-next-line no-restricted-properties -- this is what everybody else uses in its place
  Alert.alert(title, message, buttons)
}
