import type { GestureResponderHandlers } from 'react-native'

import { notifyPosActivity } from '@/services/platform/pos-activity'

/** Notes each touch while it is on its way down to the control below, and claims none. */
const panHandlers: GestureResponderHandlers = {
  onStartShouldSetResponderCapture: () => {
    notifyPosActivity()
    return false
  },
}

const detection = { panHandlers, notifyActivity: notifyPosActivity }

export const useActivityDetection = () => detection
