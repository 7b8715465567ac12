import type { PaidLines } from '@/services/domain/ticket-service/completion'
import { lineNamesOf, toLineRows } from '@/services/domain/ticket-service/records'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { itemDepartmentId } from '@/services/platform/database/item-department'
import { randomUUID } from '@/services/platform/device/random'
import type { CartLine, TicketLineSnapshot } from '@/types/cart'
import type { TicketLine } from '@/types/ticket'
import { toCents } from '@/utils/money'
import { uuidOf } from '@/utils/uuid-of'

import { grossAmountOf, withModifiers } from './cart-line'
import { getAvailableStock, isTrackedVariation } from './line-stock'

// How the lines of a ticket become lines of the cart

const toSnapshot = ({ id, origin_id, status, is_new, ...line }: TicketLine): TicketLineSnapshot => ({
  id,
  origin_id,
  status,
  is_new,
  item_id: line.item_id ?? '',
  variation_id: line.variation_id ?? '',
  quantity: line.quantity,
  price_per_unit: line.price_per_unit,
  total_price: line.total_price,
  modifiers: line.modifiers,
  note: line.note ?? undefined,
})

export function toCartLine(line: TicketLine): CartLine {
  const { item_name, variation_name } = lineNamesOf(line)
  const plain: CartLine = {
    id: randomUUID(),
    ticketLine: toSnapshot(line),
    item_id: line.item_id ?? '',
    variation_id: line.variation_id ?? '',
    name: item_name ?? 'Unknown Item',
    variationName: variation_name ?? undefined,
    price: line.price_per_unit,
    quantity: line.quantity,
    totalPrice: 0,
    note: line.note ?? undefined,
    department_id: line.departmentId ?? undefined,
    department_name: line.departmentName ?? undefined,
    track_stock: false,
  }
  return { ...withModifiers(plain, line.modifiers), totalPrice: line.total_price }
}

/**
 * A ticket stores a typed price or a discount only within the line's total. Here they are worked out again, so that the
 * agreed unit price holds when the quantity changes: more than the catalog's is a typed price, less is a discount.
 */
export function withAgreedPrice(line: CartLine): CartLine {
  const { totalPrice, quantity, modifiersTotal = 0 } = line
  const gross = grossAmountOf(line)
  if (toCents(gross) === toCents(totalPrice) || quantity <= 0) return line
  if (totalPrice > gross) return { ...line, customPrice: totalPrice / quantity - modifiersTotal }
  const discountAmount = gross - totalPrice
  const amount = (discountAmount * 100) / gross
  return {
    ...line,
    itemDiscount: { id: '', name: 'Manual discount', type: 'percentage', amount, discountAmount },
  }
}

interface CatalogRow extends Pick<
  CartLine,
  'name' | 'description' | 'image_url' | 'category_id' | 'unit_id'
> {
  id: string
  variation_name: string
  price: number
  department_id: string | null
  is_taxable: number | null
  item_tracks: boolean | null
  item_stock: number | null
  track_stock: boolean | null
  stock_quantity: number | null
}

function withCatalogRow(line: CartLine, row: CatalogRow): CartLine {
  const { id, name, description, image_url, category_id, unit_id, variation_name, price } = row
  const item = { track_stock: row.item_tracks, stock_quantity: row.item_stock }
  const track_stock = isTrackedVariation(item, row)
  return {
    ...line,
    name,
    description,
    image_url,
    category_id,
    unit_id,
    track_stock,
    department_id: row.department_id ?? line.department_id,
    is_taxable: row.is_taxable !== 0,
    variationInfo: {
      id,
      name: variation_name,
      price,
      stock_quantity: getAvailableStock(item, row),
      track_stock,
    },
  }
}

/** Tax flag and stock are not on a ticket. A line that this device's catalog lacks stays as it is. */
export async function withCatalogFacts(lines: CartLine[]): Promise<CartLine[]> {
  const rows = await executeSelectQuery<CatalogRow>(
    `SELECT v.id, v.name AS variation_name, v.price, v.unit_id, v.track_stock, v.stock_quantity,
       item.name, item.description, item.image_url, item.category_id, item.is_taxable,
       ${itemDepartmentId} AS department_id, item.track_stock AS item_tracks, item.stock_quantity AS item_stock
     FROM pos_variations v JOIN pos_items item ON item.id = v.item_id
     WHERE v.id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(lines.map((line) => line.variation_id))],
  )
  return lines.map((line) => {
    const row = rows.find(({ id }) => id === line.variation_id)
    return row ? withCatalogRow(line, row) : line
  })
}

export const snapshotOf = (lines: CartLine[]): TicketLineSnapshot[] =>
  lines.map(
    ({ ticketLine, item_id, variation_id, quantity, price, totalPrice, modifiers, note }) =>
      ticketLine ?? {
        item_id,
        variation_id,
        quantity,
        price_per_unit: price,
        total_price: totalPrice,
        modifiers,
        note: note || undefined,
      },
  )

/** Always the same for a line: a payment by phone finds its lines on the ticket by it. */
export const ticketLineIdOf = (
  ticketId: string,
  { id, entryId, ticketLine }: Pick<CartLine, 'id' | 'entryId'> & { ticketLine?: { id?: string } },
): string => ticketLine?.id ?? uuidOf(`${ticketId}:${entryId ?? id}`)

/** What the register knew of the ticket. A sale closes nothing else: what came later goes on a new ticket. */
export const loadedLinesOf = (lines: readonly CartLine[]): TicketLineSnapshot[] =>
  lines.flatMap(({ ticketLine, takenOff = [] }) => [ticketLine ?? [], takenOff].flat())

/**
 * What a sale closes of its ticket. Undefined when the lines do not tell what was loaded: the whole ticket is then
 * closed.
 */
export function paidLinesOf(
  ticketId: string,
  lines: readonly CartLine[],
  locationId: string | null,
): PaidLines | undefined {
  const loaded = loadedLinesOf(lines)
  if (loaded.length === 0) return undefined
  const items = lines.map((line) => ({
    ...line,
    id: ticketLineIdOf(ticketId, line),
    status: line.ticketLine?.status,
  }))
  return {
    items: toLineRows(ticketId, items, locationId),
    loaded: toLineRows(ticketId, loaded, locationId),
  }
}
