export { ShortProfileScreen as default } from '@/components/profile/EditProfileScreen'
