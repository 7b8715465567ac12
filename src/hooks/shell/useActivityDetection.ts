import { notifyPosActivity } from '@/services/platform/pos-activity'

/** Notes each touch and each key before the control beneath gets it, and takes none away. */
const panHandlers = {
  onStartShouldSetResponderCapture: () => {
    notifyPosActivity()
    return false
  },
  // For scanners and keyboards: a browser reports their keys, Android the text that they change.
  onKeyDownCapture: notifyPosActivity,
  onChangeCapture: notifyPosActivity,
}

const detection = { panHandlers, notifyActivity: notifyPosActivity }

export const useActivityDetection = () => detection
