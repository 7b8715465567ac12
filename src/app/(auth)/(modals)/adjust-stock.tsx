export { AdjustStock as default } from '@/components/stock/StockRoutes'
