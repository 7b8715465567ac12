export { SCREENS } from '@/constants/screens'
