export { SearchScreen as default } from '@/components/sharing/SearchScreens'
