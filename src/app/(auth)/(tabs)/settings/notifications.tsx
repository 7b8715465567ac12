export { PushNotification as default } from '@/components/notifications/PushNotification'
