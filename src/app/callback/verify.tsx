export { Verify as default } from '@/components/auth/Verify'
