import { ClockInOutModal } from '@/components/team/ClockInOutModal'

import { useClockPad, useIdleLock } from './useClock'

export const ClockPad = ({ pad }: { pad: ReturnType<typeof useClockPad> }) => (
  <ClockInOutModal
    visible={pad.isVisible}
    forcePasscodeView
    onShow={pad.onShow}
    onClose={pad.onClose}
    onTeamMemberChanged={pad.onTeamMemberChanged}
  />
)

/** A link or a reload opens a screen without the tabs beneath it, and so without their pad and their idle lock. */
export function LoneClockPad() {
  useIdleLock()
  return <ClockPad pad={useClockPad()} />
}
