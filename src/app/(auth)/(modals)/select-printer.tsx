export { SelectPrinterScreen as default } from '@/components/printers/SelectPrinterScreen'
