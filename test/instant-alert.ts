import { Alert, type AlertButton } from 'react-native'

/** Android's alerts without their queue, in which one test's unanswered alert would hold up the next test's. */
export const showAlert = (title: string, message?: string, buttons?: AlertButton[]) =>
  Alert.alert(title, message, buttons)
