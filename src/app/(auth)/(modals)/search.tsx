export { Search as default } from '@/components/sharing/SearchScreens'
