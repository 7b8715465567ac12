export { DeleteAccountScreen as default } from '@/components/settings/DeleteAccountScreen'
