export { Yobi as default } from '@/components/sharing/ShareCards'
