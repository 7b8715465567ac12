export { SavedOrdersScreen as default } from '@/components/tickets/SavedOrdersScreen'
