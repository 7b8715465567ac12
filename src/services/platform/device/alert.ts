export { showSystemAlert as showAlert } from './system-alerts'
export type { AlertButton } from './alert-queue'
