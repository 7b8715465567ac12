export { InventoryScreen as default } from '@/components/ingredients/InventoryScreen'
