export { PasskeysScreen as default } from '@/components/auth/PasskeysScreen'
