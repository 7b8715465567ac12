export { Admob as default } from '@/components/sharing/Admob'
