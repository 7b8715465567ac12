export { CompleteProfile as default } from '@/components/profile/CompleteProfile'
