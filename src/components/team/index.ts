export { ClockInOutModal } from './ClockInOutModal'
