export { queueAlert as showAlert, type AlertButton } from './alert-queue'
