export { AuthGatedStack as default } from '@/components/navigation/AuthGatedStack'
