export { ItemsTabLayout as default } from '@/components/discounts/ItemsTabLayout'
