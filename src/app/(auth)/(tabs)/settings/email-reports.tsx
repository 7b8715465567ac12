export { EmailReportsScreen as default } from '@/components/settings/EmailReportsScreen'
