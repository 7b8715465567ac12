export { MusicCard as default } from '@/components/sharing/ShareCards'
