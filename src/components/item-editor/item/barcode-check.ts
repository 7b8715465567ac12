import { confirm } from '@/components/ui/confirm'
import { nameOfMatch, storedFormsOf } from '@/services/domain/pos-service/barcodes'
import { findItemsByBarcode } from '@/services/domain/pos-service/items'

import type { VariationDraft } from '../variation/variation-draft'
import { offeredVariations } from './item-form'

const plainFormOf = (code: string) => storedFormsOf(code)[0]

async function listOwners(itemId: string, code: string, drafts: VariationDraft[]): Promise<string[]> {
  const elsewhere = (await findItemsByBarcode(code)).filter(({ item }) => item.id !== itemId)
  const sameCode = ({ barcode }: VariationDraft) => barcode && plainFormOf(barcode) === plainFormOf(code)
  const here = offeredVariations(drafts).filter(sameCode)
  return [...elsewhere.map(nameOfMatch), ...here.slice(1).map(({ name }) => name)]
}

/** Asks before a new barcode is saved that another item or size already has. False stops the save. */
export async function mayUseBarcodes(
  itemId: string,
  drafts: VariationDraft[],
  opened: VariationDraft[] = [],
): Promise<boolean> {
  const openedCodes = new Set(opened.map(({ id, barcode }) => `${id} ${barcode ?? ''}`))
  const entered = drafts.flatMap(({ id, barcode }) =>
    barcode && !openedCodes.has(`${id} ${barcode}`) ? barcode : [],
  )
  const codes = [...new Set(entered.map(plainFormOf))]
  const found = await Promise.all(codes.map((code) => listOwners(itemId, code, drafts)))
  for (const [index, owners] of found.entries()) {
    const code = codes[index]
    if (owners.length === 0) continue
    const isSure = await confirm({
      title: 'Barcode in use',
      message: `${code} is already the barcode of ${owners.join(' and ')}. A scan will ask which one is meant.`,
      confirmText: 'Save anyway',
    })
    if (!isSure) return false
  }
  return true
}
