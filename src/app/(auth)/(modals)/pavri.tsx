export { Pavri as default } from '@/components/sharing/ShareCards'
