import { align, bold, cut, feed, init, newLine, text, textSize, toBytes } from './layouts/commands'
import { generateTicketPayload } from './layouts/department-ticket'
import { formatDemoAmount, formatPrice, getDemoCurrencySymbol, padLine } from './layouts/formats'
import * as receipts from './layouts/receipts'
import * as testPages from './layouts/test-pages'

/** Print data in, payload out. A caller that builds its own payload passes its data through `printable`. */
export const ESCPOSCommands = {
  init,
  align,
  textSize,
  bold,
  feed,
  cut,
  text,
  newLine,
  toBytes,
  padLine,
  formatPrice,
  formatDemoAmount,
  getDemoCurrencySymbol,
  ...receipts,
  generateTicketPayload,
  ...testPages,
}
