export { TicketsScreen as default } from '@/components/tickets/TicketsScreen'
