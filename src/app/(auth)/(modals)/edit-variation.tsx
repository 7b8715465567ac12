export { EditVariation as default } from '@/components/item-editor/VariationRoutes'
