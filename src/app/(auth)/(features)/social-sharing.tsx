export { SocialSharing as default } from '@/components/sharing/SocialSharing'
