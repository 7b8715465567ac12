export { ReportsScreen as default } from '@/components/reports/ReportsScreen'
