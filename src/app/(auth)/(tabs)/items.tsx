export { Items as default } from '@/components/items/Items'
