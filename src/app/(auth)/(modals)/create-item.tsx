export { CreateItem as default } from '@/components/item-editor/CreateItemModal'
