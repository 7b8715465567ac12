export { ManageStock as default } from '@/components/stock/StockRoutes'
