export { CategoryDetailsScreen as default } from '@/components/categories/CategoryDetailsScreen'
