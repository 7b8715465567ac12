export { DiscountScreen as default } from '@/components/discounts/DiscountScreen'
