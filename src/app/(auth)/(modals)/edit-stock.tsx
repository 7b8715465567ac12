export { EditStock as default } from '@/components/stock/StockRoutes'
