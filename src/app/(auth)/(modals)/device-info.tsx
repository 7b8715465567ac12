export { DeviceInfoScreen as default } from '@/components/settings/DeviceInfoScreen'
