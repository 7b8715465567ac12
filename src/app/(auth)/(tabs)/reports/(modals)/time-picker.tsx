export { TimePickerModal as default } from '@/components/reports/TimePickerModal'
