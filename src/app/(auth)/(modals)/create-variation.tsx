export { CreateVariation as default } from '@/components/item-editor/CreateVariation'
