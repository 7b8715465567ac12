/*
 * Runs a register as a child process that is steered by messages. Each message brings one order
 * and the mishaps to prepare for it, and is answered with a result or with the text of an error.
 * The orders go to the app's own services, directly or through the modules for tickets, staff and
 * intake. `open` has to come before ticket, intake and sync orders, because it sets the user id
 * that they pass on.
 */
import '../bench/node-variants'
import './register-settings'

import { refreshCatalogSnapshot } from '@/services/app/catalog-snapshot-service'
import { recordSplitPayment, storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { updateItem } from '@/services/domain/pos-service/update-item'
import { commitCatalogSnapshot } from '@/services/platform/database/catalog-commit'
import { executeSelectQuery, updateCurrentUserId } from '@/services/platform/database/engine'
import { isOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { syncService } from '@/services/sync/sync-run'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { Location } from '@/types/location'

import { anItemEdit } from './catalog'
import { type IntakeOrder, takeInOnlineOrders } from './driven-intake'
import { carryOutStaffOrder, type StaffOrder } from './driven-staff'
import { carryOutTicketOrder, type TicketOrder } from './driven-tickets'
import { connect, type Mishaps, prepareMishaps } from './mishaps'

// A register in a process of its own, which does what the test that started it says, and suffers what it says.

export interface Ware {
  itemId: string
  variationId: string
}

/**
 * Orders travel between processes as messages, so they hold plain data and no functions.
 */
export type Order =
  | { do: 'open'; email: string; password: string; locationId: string }
  | { do: 'connect'; isOnline: boolean }
  | { do: 'sell'; ware: Ware; quantity: number; clientTxnId: string }
  | { do: 'split'; ware: Ware; quantity: number; reference: string }
  | { do: 'edit'; ware: Ware; price?: number; stock_quantity?: number }
  | TicketOrder
  | IntakeOrder
  | StaffOrder
  | { do: 'sync' }
  | { do: 'read' }

/**
 * Empty until `open` has signed in. Staff orders do not use it: they take the user from the auth
 * store.
 */
let userId = ''

/**
 * A failed sign-in throws before anything is set, so the earlier user stays. The location gets
 * nothing but its id, so code that reads another field of it finds undefined.
 */
async function open({ email, password, locationId }: Extract<Order, { do: 'open' }>) {
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
  updateCurrentUserId(userId)
  useLocationStore.setState({ currentLocation: { id: locationId } as Location })
  usePosRuntimePolicyStore.setState((state) => ({
    decision: { ...state.decision, mode: 'online-verified' },
    terminalLocked: false,
  }))
}

/**
 * Has the form in which `syncDataForUser` is given its refresh. The snapshot is committed, but
 * publishing it does nothing here.
 */
const refreshCatalog = (owner: string, locationId: string) =>
  refreshCatalogSnapshot(owner, locationId, { commit: commitCatalogSnapshot, publish: () => undefined })

/**
 * The price stays 1000 even after an `edit` has changed that of the ware. So 3 units come to 3000,
 * and the amounts in `carryOut` count on that.
 */
const linesOf = ({ itemId, variationId }: Ware, quantity: number) => [
  { item_id: itemId, variation_id: variationId, name: 'Soda', price: 1000, quantity },
]

/**
 * One row for each record that has yet to be sent, named by its table, or by its `op_type` for a
 * ticket structure operation. UNION ALL keeps equal rows, so two waiting payments give two rows.
 * Saved orders and pending completions have no status to compare: being there is enough.
 */
const unsent = `
  SELECT 'payments' AS name FROM payments WHERE sync_status <> 'synced'
  UNION ALL SELECT 'payment_items' FROM payment_items WHERE sync_status <> 'synced'
  UNION ALL SELECT 'inventory_movements' FROM inventory_movements WHERE sync_status <> 'synced'
  UNION ALL SELECT 'saved_orders' FROM saved_orders
  UNION ALL SELECT 'pending_ticket_completions' FROM pending_ticket_completions
  UNION ALL SELECT op_type FROM pending_ticket_structure_ops WHERE sync_status <> 'synced'
  UNION ALL SELECT table_name FROM sync_queue WHERE status <> 'complete'`

async function carryOut(order: Order): Promise<unknown> {
  switch (order.do) {
    case 'open':
      return open(order)
    case 'connect':
      return connect(order.isOnline)
    case 'sell': {
      const { ware, quantity, clientTxnId } = order
      const sale = { amount: quantity * 1000, cartItems: linesOf(ware, quantity) }
      // `createRegister` tells an order again when the process has died over it. The id and the
      // reference made from it are then the same as the first time.
      return storeCashPaymentInfo({ ...sale, reference: `CASH-${clientTxnId}`, clientTxnId })
    }
    case 'split': {
      const { ware, quantity, reference } = order
      // Each way of paying takes half: for 3 units 1500 and 1500, together the 3000 of the sale.
      const parts = ['Cash', 'Cheque'].map((paymentType) => ({ amount: quantity * 500, paymentType }))
      const sale = { amount: quantity * 1000, cartItems: linesOf(ware, quantity) }
      return recordSplitPayment({ ...sale, parts, isOnline: await isOnline(), reference })
    }
    case 'edit': {
      const { ware, price, stock_quantity } = order
      return updateItem(
        ware.itemId,
        anItemEdit({}, { edited: [{ id: ware.variationId, price, stock_quantity }] }),
      )
    }
    case 'ticket':
      return carryOutTicketOrder(order, userId)
    case 'staff':
      return carryOutStaffOrder(order)
    case 'take in':
      return takeInOnlineOrders(order, userId)
    case 'sync':
      // A failed sync is a result, `false`. The other cases let a rejection through, and it
      // becomes the error of the answer.
      return syncService.syncDataForUser(userId, refreshCatalog).catch(() => false)
    case 'read':
      // The wares are sorted by id, so that two readings can be compared row by row. The unsent
      // rows come in no promised order.
      return {
        unsent: await executeSelectQuery(unsent),
        wares: await executeSelectQuery('SELECT id, price, stock_quantity FROM pos_variations ORDER BY id'),
      }
  }
}

for (const method of ['log', 'warn', 'error'] as const) console[method] = () => undefined
process.on('message', (message: { order: Order; ahead: Mishaps }) => {
  // Has to come first, because `carryOut` begins its work as soon as it is called.
  prepareMishaps(message.ahead)
  // A property that is undefined gets lost in a message under Node's default serialization, so
  // null stands for it and the answer keeps its `result`. The handler does not wait for an earlier
  // order: a second message would begin beside it.
  carryOut(message.order).then(
    (result) => process.send!({ result: result ?? null }),
    (error) => process.send!({ error: String(error) }),
  )
})
