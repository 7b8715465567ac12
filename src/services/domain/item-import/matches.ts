import { type Identity, identityOf, identityOfStored } from './identities'
import { keyOf, type StoredItem } from './library'
import type { ImportedItem } from './row-mapping'

const haveSameCode = (one: Identity, other: Identity) => one.codes.some((code) => other.codes.includes(code))

const bothHaveCodes = (one: Identity, other: Identity) => one.codes.length > 0 && other.codes.length > 0

const canBeSame = (one: Identity, other: Identity) =>
  !bothHaveCodes(one, other) && (!one.category || !other.category || one.category === other.category)

/**
 * Each row means the stored item of its name. Where several have that, their barcodes tell which, or else their
 * categories; null where nothing does. If none of its name is sold, one that was comes back. The only one of a name may
 * have got another category, and in a file that replaces the catalog also another barcode.
 */
export function matchItems(
  rows: readonly ImportedItem[],
  items: readonly StoredItem[],
  isReplacing: boolean,
) {
  const openGroup = () => ({
    named: new Map<ImportedItem, Identity>(),
    sold: new Map<StoredItem, Identity>(),
    off: new Map<StoredItem, Identity>(),
  })
  const byName = new Map<string, ReturnType<typeof openGroup>>()
  for (const row of rows) {
    const identity = identityOf(row)
    const group = byName.get(identity.name) ?? openGroup()
    byName.set(identity.name, group)
    group.named.set(row, identity)
  }
  for (const item of items) {
    const identity = identityOfStored(item)
    byName.get(identity.name)?.[item.is_active ? 'sold' : 'off'].set(item, identity)
  }

  const matches = new Map<ImportedItem, StoredItem | null>()
  for (const { named, sold, off } of byName.values()) {
    const isSold = sold.size > 0
    const stored = isSold ? sold : off
    const areOnly = named.size === 1 && stored.size === 1
    const hasMoved = (one: Identity, other: Identity) =>
      areOnly && (isReplacing || !bothHaveCodes(one, other))
    for (const isSame of [haveSameCode, canBeSame, hasMoved]) {
      for (const [row, identity] of named) {
        const [match, other] = [...stored].filter(([, one]) => isSame(identity, one))
        if (!match || (other && !isSold)) continue
        const [item] = match
        matches.set(row, other ? null : item)
        named.delete(row)
        if (!other) stored.delete(item)
      }
    }
  }
  return matches
}

type StoredVariation = StoredItem['variations'][number]

/** What the file says of a variation. */
export type GivenVariation = Partial<ImportedItem['variations'][number]>

/** A variation without a stock of its own takes the item's. So it does with what is said of the counting. */
const variationsOf = ({ price, barcode, stock_quantity, track_stock, variations }: ImportedItem) =>
  (variations.length > 0 ? variations : [{ price, barcode, is_default: true }]).map(
    (variation: GivenVariation): GivenVariation => ({
      ...variation,
      stock_quantity: variation.stock_quantity ?? stock_quantity,
      track_stock: track_stock === false ? false : (variation.track_stock ?? track_stock),
    }),
  )

/** An only variation needs no name of its own. */
const REGULAR = 'Regular'

const nameOf = ({ name = REGULAR }: { name?: string }) => keyOf(name)

/**
 * What the file says of each variation, with the stored one that it means. A row that names none leaves all that there
 * are. Throws where it says what only one of several can have.
 */
export function matchVariations(
  item: ImportedItem,
  stored?: StoredItem,
): [GivenVariation, StoredVariation?][] {
  const given = variationsOf(item)
  const sold = stored?.variations.filter(({ is_active }) => is_active) ?? []
  if (item.variations.length === 0 && sold.length > 1) {
    const isForAll = sold.every(({ price }) => price === sold[0]!.price)
    if (!isForAll || item.barcode || item.stock_quantity !== undefined) {
      throw new Error('The file does not name its variations')
    }
    return sold.map((variation) => [{ price: item.price, track_stock: item.track_stock }, variation])
  }
  const areOnly = given.length === 1 && sold.length === 1
  if (areOnly && [given[0]!, sold[0]!].some((one) => nameOf(one) === keyOf(REGULAR))) {
    return [[given[0]!, sold[0]]]
  }
  const free = new Set([...sold, ...(stored?.variations ?? [])])
  return given.map((variation) => {
    const match = [...free].find((one) => nameOf(one) === nameOf(variation))
    if (match) free.delete(match)
    return [variation, match]
  })
}
