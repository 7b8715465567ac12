export { HelpScreen as default } from '@/components/settings/HelpScreen'
