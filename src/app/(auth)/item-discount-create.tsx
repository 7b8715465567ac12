export { CreateDiscountScreen as default } from '@/components/discounts/DiscountRoutes'
