export { CreateCategory as default } from '@/components/categories/CategoryFormRoutes'
