export { MenuScreen as default } from '@/components/navigation/MenuScreen'
