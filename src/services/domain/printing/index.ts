import { toBluetoothClassicPayload } from './bridge/markup'
import {
  printCustomContentBluetooth,
  printRawText,
  printRawTextWithPrinter,
  testBluetoothConnection,
  testNetworkConnection,
} from './delivery'
import * as config from './delivery/config'
import { generateTestReceipt } from './delivery/test-receipt'
import * as plainTicket from './layouts/plain-ticket'
import * as receiptPayload from './layouts/receipt-payload'
import * as routing from './print-routing'
import { createReceiptDataFromPayment } from './receipt-data'
import * as savedPrinters from './saved-printers'
import * as connectionCheck from './saved-printers/connection-check'

export type { PrintText } from './delivery'
export type { ReceiptData, ReceiptDataInput } from './receipt-data'
export type { PrintConfig, SavedPrinter } from './types'

/** The printers of this device, and all printing on them. */
export const ThermalPrinterService = {
  ...savedPrinters,
  ...connectionCheck,
  ...config,
  ...routing,
  ...receiptPayload,
  ...plainTicket,
  createReceiptDataFromPayment,
  printRawText,
  printRawTextWithPrinter,
  printCustomContentBluetooth,
  testBluetoothConnection,
  testNetworkConnection,
  generateTestReceipt,
  toBluetoothClassicPayload,
}
