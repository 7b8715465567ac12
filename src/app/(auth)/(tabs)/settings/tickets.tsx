export { TicketDisplaySettingsScreen as default } from '@/components/settings/TicketDisplaySettingsScreen'
