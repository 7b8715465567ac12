import { Alert } from 'react-native'

import type { AlertButton } from './alert-queue'

export type { AlertButton }

/** Node shows nothing: whoever runs the register there listens to `Alert` and answers. */
export function showAlert(title: string, message?: string, buttons?: AlertButton[]) {
  // eslint-disable-next-line no-restricted-properties -- this is what everybody else uses in its place
  Alert.alert(title, message, buttons)
}
