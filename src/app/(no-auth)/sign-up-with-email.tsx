export { SignUpWithEmail as default } from '@/components/auth/SignUpWithEmail'
