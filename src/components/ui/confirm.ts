import { showAlert } from '@/services/platform/device/alert'

export interface Question {
  title: string
  message?: string
  confirmText?: string
  cancelText?: string
  isDestructive?: boolean
}

/** True when the user agrees. */
export const confirm = ({
  title,
  message,
  confirmText = 'OK',
  cancelText = 'Cancel',
  isDestructive = false,
}: Question): Promise<boolean> =>
  new Promise((resolve) =>
    showAlert(title, message, [
      { text: cancelText, style: 'cancel', onPress: () => resolve(false) },
      { text: confirmText, style: isDestructive ? 'destructive' : 'default', onPress: () => resolve(true) },
    ]),
  )
