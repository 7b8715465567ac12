import { type Identity, identityOf, identityOfStored } from './identities'
import { keyOf, type StoredItem } from './library'
import type { ImportedItem } from './row-mapping'

const haveSameCode = (one: Identity, other: Identity) => one.codes.some((code) => other.codes.includes(code))

const bothHaveCodes = (one: Identity, other: Identity) => one.codes.length > 0 && other.codes.length > 0

const canBeSame = (one: Identity, other: Identity) =>
  !bothHaveCodes(one, other) && (!one.category || !other.category || one.category === other.category)

/** Of two rows: the second one repeats the first. */
const isEqual = (one: Identity, other: Identity) =>
  one.category === other.category && one.codes.join() === other.codes.join()

const haveSameCategory = (one: Identity, other: Identity) =>
  one.category === other.category && !bothHaveCodes(one, other)

/**
 * Each row means the stored item of its name. Where several have that, their barcodes tell which, or else their
 * categories; null where nothing does. If none of its name is sold, one that was comes back. The only one of a name may
 * have got another category, and in a file that replaces the catalog also another barcode. A repeated row means what the
 * first one means.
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
    const repeated = new Map<ImportedItem, ImportedItem>()
    for (const [row, identity] of named) {
      const [first] = [...named].find(([, one]) => isEqual(one, identity))!
      if (first === row) continue
      named.delete(row)
      repeated.set(row, first)
    }
    const areOnly = named.size === 1 && stored.size === 1
    const hasMoved = (one: Identity, other: Identity) =>
      areOnly && (isReplacing || !bothHaveCodes(one, other))
    const areExact = (one: Identity, other: Identity) => one.category !== '' && haveSameCategory(one, other)
    for (const isSame of [haveSameCode, areExact, canBeSame, hasMoved]) {
      for (const [row, identity] of named) {
        const [match, other] = [...stored].filter(([, one]) => isSame(identity, one))
        if (!match || (other && !isSold)) continue
        const [item] = match
        matches.set(row, other ? null : item)
        named.delete(row)
        if (!other) stored.delete(item)
      }
    }
    for (const [row, first] of repeated) {
      const match = matches.get(first)
      if (match !== undefined) matches.set(row, match)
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

const isNumbered = (variation: { name?: string }) => /^variation \d+$/.test(nameOf(variation))

/**
 * What the file says of each variation, with the stored one that it means. A row that names none leaves all that there
 * are. Throws where it says what only one of several can have, or gives numbers to those that have names.
 */
export function matchVariations(
  item: ImportedItem,
  stored?: StoredItem,
): [GivenVariation, StoredVariation?][] {
  const given = variationsOf(item)
  const sold = stored?.variations.filter(({ is_active }) => is_active) ?? []
  const costSame = sold.every(({ price }) => price === sold[0]!.price)
  if (item.variations.length === 0 && sold.length > 1) {
    if (!costSame || item.barcode || item.stock_quantity !== undefined) {
      throw new Error('The file does not name its variations')
    }
    return sold.map((variation) => [{ price: item.price, track_stock: item.track_stock }, variation])
  }
  const areOnly =
    given.length === 1 &&
    sold.length === 1 &&
    [given[0]!, sold[0]!].some((one) => nameOf(one) === keyOf(REGULAR))
  const free = new Set([...sold, ...(stored?.variations ?? [])])
  const matches = given.map((variation): [GivenVariation, StoredVariation?] => {
    const match = [...free].find((one) => areOnly || nameOf(one) === nameOf(variation))
    if (match) free.delete(match)
    const price = variation.price ?? (match?.is_active && !costSame ? match.price : item.price)
    return [{ ...variation, price }, match]
  })
  const isReplaced = (one: StoredVariation) =>
    free.has(one) && !isNumbered(one) && nameOf(one) !== keyOf(REGULAR)
  if (sold.some(isReplaced) && matches.some(([one, match]) => !match && isNumbered(one))) {
    throw new Error('The file does not name its variations')
  }
  return matches
}
