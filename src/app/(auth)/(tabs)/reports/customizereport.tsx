export { CustomizeReportRoute as default } from '@/components/reports/ReportEditorRoutes'
