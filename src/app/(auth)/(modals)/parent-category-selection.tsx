export { ParentCategorySelection as default } from '@/components/categories/CategoryMoveRoutes'
