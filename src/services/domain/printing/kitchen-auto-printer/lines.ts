import { ticketLineIdOf } from '@/services/domain/cart/ticket-lines'
import { lineKey } from '@/services/domain/ticket-service/line-comparison'
import { normalizePrinterDepartmentId } from '@/store/usePrinterProfilesStore'

type Text = string | null

/** A line of a cart or of a ticket. */
export interface KitchenPrintItem {
  id?: Text
  entryId?: string
  /** The line as it was when its ticket was loaded. */
  ticketLine?: { id?: string; origin_id?: Text; quantity?: number }
  name?: Text
  variationName?: Text
  variationInfo?: { name?: Text } | null
  department_id?: Text
  departmentId?: Text
  department_name?: Text
  departmentName?: Text
  department?: { id?: Text; name?: Text } | null
  modifiers?: readonly { option_id?: string; name?: Text; quantity?: number | null }[] | null
  quantity?: number | null
  note?: Text
  /** These last ones matter only when an update is compared with the saved ticket. */
  item_id?: Text
  variation_id?: Text
  price?: number | null
  customPrice?: number | null
  totalPrice?: number | null
}

export interface KitchenPrintLine {
  /** With its variation, unless that is a default one. */
  itemName: string
  quantity: number
  note?: Text
  modifiers?: string[]
  departmentId: string
  departmentName: string
  /** The line's `lineKey`. Missing where the line has no item. */
  kind?: string
  /** On its ticket. */
  lineId?: string
  /** How many the ticket had when it was loaded. */
  saved?: number
}

export interface DepartmentPrintGroup {
  departmentId: string
  departmentName: string
  items: KitchenPrintLine[]
  /** Set for a copy of what was printed before: the lines whose note has changed since. */
  noteChanges?: KitchenPrintLine[]
}

export const NO_DEPARTMENT = 'general'

export const isDefaultVariation = (variation: string, itemName: string): boolean =>
  ['regular', 'default', 'standard', itemName.toLowerCase()].includes(variation.toLowerCase())

/** `catalogNames` has the departments' names by id; they go before the name that the line remembers. */
export function toPrintLine(
  item: KitchenPrintItem,
  catalogNames: ReadonlyMap<string, string>,
  ticketId = '',
): KitchenPrintLine {
  const name = item.name || 'Item'
  const variation = item.variationName || item.variationInfo?.name
  const departmentId = (item.department_id ?? item.departmentId ?? item.department?.id) || NO_DEPARTMENT
  const ownDepartmentName = item.department_name ?? item.departmentName ?? item.department?.name ?? ''
  return {
    itemName: variation && !isDefaultVariation(variation, name) ? `${name} (${variation})` : name,
    quantity: item.quantity || 1,
    note: item.note,
    modifiers: Array.isArray(item.modifiers) ? modifierTexts(item.modifiers) : undefined,
    departmentId,
    departmentName: catalogNames.get(departmentId) ?? ownDepartmentName,
    kind: item.item_id ? lineKey(item) : undefined,
    saved: item.ticketLine?.quantity,
    // A part that was split off counts as the line that it came from: the kitchen has had that.
    lineId:
      item.ticketLine?.origin_id ??
      (item.id ? ticketLineIdOf(ticketId, { ...item, id: item.id }) : undefined),
  }
}

function modifierTexts(modifiers: NonNullable<KitchenPrintItem['modifiers']>): string[] {
  return modifiers.flatMap(({ name, quantity }) =>
    name ? [Number(quantity) > 1 ? `${quantity}x ${name}` : name] : [],
  )
}

/** An empty filter keeps all. */
export function filterDepartmentPrintItems(
  lines: KitchenPrintLine[],
  departmentIds: readonly string[],
): KitchenPrintLine[] {
  if (departmentIds.length === 0) return lines
  const wanted = new Set(departmentIds.map(normalizePrinterDepartmentId))
  return lines.filter((line) => wanted.has(normalizePrinterDepartmentId(line.departmentId)))
}

/** In the order of their first lines. */
export function groupByDepartment(lines: KitchenPrintLine[]): DepartmentPrintGroup[] {
  const groups = new Map<string, DepartmentPrintGroup>()
  for (const line of lines) {
    const id = line.departmentId === NO_DEPARTMENT ? '' : line.departmentId
    const name = line.departmentName.trim()
    const key = id ? `id:${id}` : `name:${name}`
    const group = groups.get(key) ?? {
      departmentId: id || 'uncategorized',
      departmentName: name || line.departmentName || 'Uncategorized',
      items: [],
    }
    group.items.push(line)
    groups.set(key, group)
  }
  return [...groups.values()]
}
