export { PrinterSettingsScreen as default } from '@/components/printers/PrinterSettingsModal'
