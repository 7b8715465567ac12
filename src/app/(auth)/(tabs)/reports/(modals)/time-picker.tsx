export { TimePickerRoute as default } from '@/components/reports/ReportEditorRoutes'
