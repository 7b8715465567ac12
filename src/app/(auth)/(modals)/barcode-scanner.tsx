export { BarcodeScanner as default } from '@/components/item-editor/BarcodeScanner'
