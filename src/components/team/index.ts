export { ClockInOutModal } from './ClockInOutModal'
export { PasscodeOverrideModal } from './PasscodeOverrideModal'
