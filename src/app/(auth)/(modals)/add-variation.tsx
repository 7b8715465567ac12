export { AddVariation as default } from '@/components/item-editor/VariationRoutes'
