export { EditItem as default } from '@/components/item-editor/EditItemModal'
