export { POSScreen as default } from '@/components/sale/SaleScreen'
