export { MoveCategoryConfirmation as default } from '@/components/categories/CategoryMoveRoutes'
