export { ConnectPrinterScreen as default } from '@/components/printers/ConnectPrinterModal'
