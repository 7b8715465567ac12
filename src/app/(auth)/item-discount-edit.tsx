export { EditDiscountScreen as default } from '@/components/discounts/DiscountRoutes'
