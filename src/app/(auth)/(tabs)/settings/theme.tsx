export { DisplaySettings as default } from '@/components/settings/DisplaySettings'
