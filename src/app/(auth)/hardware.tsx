export { HardwareScreen as default } from '@/components/settings/HardwareScreen'
