import type { StockChange } from '@/services/platform/database/backend-stock'
import { getCurrentUserId } from '@/services/platform/database/records'
import { insertRows } from '@/services/platform/database/rows'
import { decrementStock, validateLocalVariationStock } from '@/services/platform/database/stock'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { useTeamStore } from '@/store/useTeamStore'

import { syncPendingInventoryMovements } from './inventory-sync'
import { mayBeOnline } from '@/services/platform/online'
import { normalizeCartItemsForPayment, type SaleLine } from './payment-lines'
import { stampMovement } from './stock-clock'

/** What a sale takes of one variation. */
export interface SaleStockRequirement {
  variationId: string
  quantity: number
  itemName: string
}

// What has to be in stock

type Loose = Record<string, unknown>

const isStockTrackingDisabled = (flag: unknown): boolean =>
  flag === false || flag === 0 || flag === 'false' || flag === '0'

const ownFlags = ['', 'item_', 'variation_'].map((prefix) => `${prefix}track_stock`)
const ownCamelFlags = ['trackStock', 'itemTrackStock', 'variationTrackStock']

function isCartItemStockTracked(line: SaleLine): boolean {
  const fields = line as Loose
  const nested = ['item', 'variation', 'variationInfo'].flatMap((name) => {
    const { track_stock, trackStock } = Object(fields[name]) as Loose
    return [track_stock, trackStock]
  })
  const own = [...ownFlags, ...ownCamelFlags].map((name) => fields[name])
  return ![...own, ...nested].some(isStockTrackingDisabled)
}

const getCartItemName = (line: SaleLine): string => {
  const { name, item_name, variation_name } = line as Loose
  return String(name || item_name || variation_name || 'this item')
}

/** One for each variation, in the order of the lines. */
export function buildTrackedCartStockRequirements(lines: readonly SaleLine[]): SaleStockRequirement[] {
  const requirements = new Map<string, SaleStockRequirement>()
  for (const line of normalizeCartItemsForPayment(lines)) {
    const variationId = line.variation_id
    if (!variationId || !isCartItemStockTracked(line)) continue
    const earlier = requirements.get(variationId)
    // Stock is counted in whole units.
    const quantity = Math.max(1, Math.floor(line.quantity))
    if (earlier) earlier.quantity += quantity
    else
      requirements.set(variationId, {
        variationId,
        quantity,
        itemName: getCartItemName(line),
      })
  }
  return [...requirements.values()]
}

// Refusals

const shortageText = ({ itemName, quantity }: SaleStockRequirement, available: number): string =>
  available > 0
    ? `Insufficient stock for ${itemName}. Available: ${available}, requested: ${quantity}.`
    : `${itemName} is out of stock.`

/** What is on a ticket may be eaten already, and must be paid. */
const mayExceedStock = (lines: readonly SaleLine[]): boolean =>
  useCheckoutSettingsStore.getState().allowOutOfStockSales || lines.some(({ ticketId }) => ticketId)

/** The first variation of which this device has too little, or which it does not have at all. */
async function findRefused(lines: readonly SaleLine[]) {
  if (mayExceedStock(lines)) return null
  for (const requirement of buildTrackedCartStockRequirements(lines)) {
    const check = await validateLocalVariationStock(requirement.variationId, requirement.quantity)
    if (!check.ok) return { ...check, requirement }
  }
  return null
}

/** What this device has too little of, in words for the cashier. Null also where it cannot tell. */
export async function findShortage(lines: readonly SaleLine[]): Promise<string | null> {
  const refused = await findRefused(lines)
  return refused?.reason === 'insufficient_stock'
    ? shortageText(refused.requirement, refused.available)
    : null
}

/** Throws, in words for the cashier, when this device does not have what is sold. */
export async function assertSufficientLocalVariationStock(lines: readonly SaleLine[]): Promise<void> {
  const refused = await findRefused(lines)
  if (!refused) return
  const { requirement, reason, available } = refused
  if (reason === 'not_found') {
    throw new Error(
      `Cannot confirm stock for ${requirement.itemName}. Please refresh inventory and try again.`,
    )
  }
  throw new Error(shortageText(requirement, available))
}

// The sale itself

interface Sold {
  /** The caller's name, for the log. */
  tag: string
  reference: string | null
  userId: string | null
  locationId: string | null
  now?: Date
  /** Nothing refuses it any more: the stock stops at 0. */
  isMoneyTaken?: boolean
}

/**
 * Lowers the stock of what is sold and writes the stock ledger, in the sale's own transaction. Throws when the stock
 * has run short since it was checked, and then nothing of the sale is saved. Returns the stock that is left.
 */
export async function decrementCartVariationStock(
  tx: SqliteConnection,
  lines: readonly SaleLine[],
  { tag, reference, userId, locationId, now = new Date(), isMoneyTaken }: Sold,
): Promise<StockChange[]> {
  const requirements = buildTrackedCartStockRequirements(lines)
  const allowOutOfStockSales = isMoneyTaken || mayExceedStock(lines)
  const options = { allowOutOfStockSale: allowOutOfStockSales }
  const checks = await decrementStock(tx, requirements, options, now)
  for (const [index, { variationId, ok, reason, available }] of checks.entries()) {
    if (ok) console.log(`[${tag}] Decremented stock for variation:`, variationId)
    else if (allowOutOfStockSales && reason === 'not_found')
      console.warn(`[${tag}] Could not decrement stock because variation was not found:`, variationId)
    else throw new Error(shortageText(requirements[index]!, available))
  }
  const stamp = await stampMovement(tx, now)
  const actorId = useTeamStore.getState().currentTeamMember?.id ?? null
  await insertRows(
    tx,
    'inventory_movements',
    requirements.map(({ variationId, quantity }) => ({
      id: randomUUID(),
      variation_id: variationId,
      quantity_delta: -quantity,
      movement_type: 'sale_deduction',
      reference_type: 'sale',
      reference_id: reference,
      location_id: locationId,
      user_id: userId,
      actor_type: actorId ? 'team_member' : 'system',
      actor_team_member_id: actorId,
      allow_negative: allowOutOfStockSales ? 1 : 0,
      created_at: now.toISOString(),
      sync_status: 'pending',
      ...stamp,
    })),
  )
  const itemIds = new Map(
    normalizeCartItemsForPayment(lines).map((line) => [line.variation_id, line.item_id]),
  )
  return checks.flatMap(({ variationId: id, ok, trackStock, available: stock_quantity }) => {
    const item_id = itemIds.get(id)
    return ok && trackStock && item_id ? { id, item_id, stock_quantity } : []
  })
}

/** Lets the other registers see the new stock soon. What cannot be sent now is tried again within a minute. */
export async function flushInventoryMovementsBestEffort(): Promise<void> {
  try {
    if (!(await mayBeOnline())) return
    const userId = await getCurrentUserId()
    if (userId) await syncPendingInventoryMovements(userId)
  } catch (error) {
    console.warn('[inventory-ledger] best-effort flush skipped', error)
  }
}
