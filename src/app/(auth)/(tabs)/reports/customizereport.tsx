export { CustomizeReportModal as default } from '@/components/reports/CustomizeReportModal'
