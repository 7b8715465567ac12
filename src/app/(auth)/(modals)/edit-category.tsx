export { EditCategory as default } from '@/components/categories/CategoryFormRoutes'
