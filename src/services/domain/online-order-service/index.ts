import { claimNewOnlineOrder } from './claims'
import { convertOnlineOrderToTicket, hasUnfinishedConversion } from './conversion'
import { buildPrintItemsForOnlineOrder } from './lines'
import { getOnlineOrders, updateOnlineOrderStatus } from './orders'
import { createCompletedOnlineOrderPayment } from './payment'
import { findConvertedTicket } from './ticket'

export { whenPlaced } from './age'
export { hasFailedPayment, unpaidNoteOf } from './records'
export {
  ONLINE_ORDER_ALREADY_CLAIMED,
  ONLINE_ORDER_CANCELLED,
  ONLINE_ORDER_MISSING_VARIATION,
  ONLINE_ORDER_PAYMENT_FAILED,
  ONLINE_ORDER_SOLD_ELSEWHERE,
  OnlineOrderMovedOn,
} from './refusals'

/** The orders of the web storefront. They live on the backend alone: nothing here works offline. */
export const onlineOrderService = {
  getOnlineOrders,
  updateOnlineOrderStatus,
  claimNewOnlineOrder,
  findConvertedTicket,
  buildPrintItemsForOnlineOrder,
  createCompletedOnlineOrderPayment,
  convertOnlineOrderToTicket,
  hasUnfinishedConversion,
}
