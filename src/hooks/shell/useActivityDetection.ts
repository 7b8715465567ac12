import { notifyPosActivity } from '@/services/platform/pos-activity'

/** Notes each touch and each key while it is on its way down to the control below, and claims none. */
const panHandlers = {
  onStartShouldSetResponderCapture: () => {
    notifyPosActivity()
    return false
  },
  // A scanner and a keyboard touch nothing. Browsers tell of their keys, Android of the text that they change.
  onKeyDownCapture: notifyPosActivity,
  onChangeCapture: notifyPosActivity,
}

const detection = { panHandlers, notifyActivity: notifyPosActivity }

export const useActivityDetection = () => detection
