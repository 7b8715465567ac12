export { DateTimeFilterModal as default } from '@/components/reports/DateTimeFilterModal'
