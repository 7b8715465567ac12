import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { cacheRows, generateUUID } from '@/services/domain/shared/catalog-copies'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { queryRecords } from '@/services/platform/database/records'
import { isDeviceOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { Tax, TaxCollectionMethod, TaxItem } from '@/types/tax'
import { convertEdit, type Edit } from '@/utils/changes'

import { type CatalogScope, replaceCopies, toCondition, toFilters } from '@/services/domain/shared/scope'
import { changeRecord } from '@/services/domain/shared/change-record'
import { fetchItemLinks } from '@/services/domain/shared/item-links'
import { fetchIfChanged } from '@/services/domain/shared/list-sums'
import { createWhole, preferFetched, readAll, requireUserId } from '@/services/domain/shared/backend-reads'

// Taxes and their items are told apart by location alone: the backend shows an owner nobody else's

/** A row of the backend, or of this device with its flags as 0 and 1. */
type StoredTax = Omit<Tax, 'apply_to_all' | 'collection_method' | 'is_active'> & {
  apply_to_all: boolean | number | null
  collection_method: string | null
  is_active: boolean | number | null
}

const normalizeTaxRow = (row: StoredTax): Tax => ({
  id: row.id,
  name: row.name,
  rate: Number(row.rate ?? 0),
  apply_to_all: Boolean(row.apply_to_all ?? true),
  collection_method: row.collection_method === 'inclusive' ? 'inclusive' : 'additive',
  is_active: Boolean(row.is_active ?? true),
  user_id: row.user_id,
  location_id: row.location_id ?? null,
  created_at: row.created_at,
  updated_at: row.updated_at,
})

const normalizeTaxItemRow = (row: TaxItem): TaxItem => ({
  id: row.id,
  tax_id: row.tax_id,
  item_id: row.item_id,
  user_id: row.user_id,
  location_id: row.location_id ?? null,
  created_at: row.created_at,
})

const fetchTaxes = (scope: CatalogScope): Promise<Tax[]> =>
  fetchIfChanged({
    lists: ['pos_taxes'],
    scope,
    fetch: () => readBackend(scope),
    readCopies: () => readLocalTaxes(scope),
  })

async function readBackend(scope: CatalogScope): Promise<Tax[]> {
  const rows = await readAll(() =>
    supabase.from('pos_taxes').select('*').match(toFilters(scope)).order('created_at', { ascending: false }),
  )
  const taxes = rows.map(normalizeTaxRow)
  await replaceCopies('pos_taxes', taxes, toCondition(scope))
  return taxes
}

async function readLocalTaxes(scope: CatalogScope): Promise<Tax[]> {
  const { where, values } = toCondition(scope)
  return (await queryRecords<StoredTax>('pos_taxes', where, values, 'created_at DESC')).map(normalizeTaxRow)
}

/** Of the current location, the newest first. */
export async function getTaxes(includeInactive = false): Promise<Tax[]> {
  const scope = { includeInactive, locationId: getCurrentLocationId() }
  const readCopies = () => readLocalTaxes(scope)
  return (await isDeviceOnline()) ? preferFetched(fetchTaxes(scope), readCopies) : readCopies()
}

const fetchTaxItems = async (scope: CatalogScope): Promise<TaxItem[]> =>
  (await fetchItemLinks('pos_tax_items', scope)).map(normalizeTaxItemRow)

async function readLocalTaxItems(scope: CatalogScope): Promise<TaxItem[]> {
  const { where, values } = toCondition(scope)
  return (await queryRecords<TaxItem>('pos_tax_items', where, values)).map(normalizeTaxItemRow)
}

/** Which items the current location's taxes for chosen items are charged on. */
export async function getTaxItems(): Promise<TaxItem[]> {
  const scope = { includeInactive: true, locationId: getCurrentLocationId() }
  const readCopies = () => readLocalTaxItems(scope)
  return (await isDeviceOnline()) ? preferFetched(fetchTaxItems(scope), readCopies) : readCopies()
}

/** The current location's active taxes and their items as the backend has them. Fails when it cannot be asked. */
export function fetchTaxRules(): Promise<[Tax[], TaxItem[]]> {
  const locationId = getCurrentLocationId()
  return Promise.all([fetchTaxes({ locationId }), fetchTaxItems({ includeInactive: true, locationId })])
}

/** The same from this device, without asking the backend. The cart keeps these copies current. */
export function readTaxCopies(): Promise<[Tax[], TaxItem[]]> {
  const locationId = getCurrentLocationId()
  return Promise.all([
    readLocalTaxes({ locationId }),
    readLocalTaxItems({ includeInactive: true, locationId }),
  ])
}

// Changes need the backend. The copies follow at once: over a slow link, they are what the cart charges

export interface TaxInput {
  name: string
  rate: number
  applyToAll: boolean
  collectionMethod: TaxCollectionMethod
  /** Charged on these alone, unless it applies to all. */
  itemIds?: readonly string[]
}

async function addTaxItems(taxId: string, { applyToAll, itemIds = [] }: TaxInput, created_at: string) {
  if (applyToAll || itemIds.length === 0) return []
  const link = {
    tax_id: taxId,
    user_id: await requireUserId(),
    location_id: getCurrentLocationId(),
    created_at,
  }
  const links = itemIds.map((item_id) => ({ ...link, id: generateUUID(), item_id }))
  await supabase.from('pos_tax_items').insert(links).throwOnError()
  return links
}

async function cacheTax(row: StoredTax, links: readonly TaxItem[]): Promise<Tax> {
  const tax = normalizeTaxRow(row)
  await replaceCopies('pos_tax_items', links, { where: 'tax_id = ?', values: [tax.id] })
  await cacheRows('pos_taxes', [tax])
  return tax
}

const toColumns = ({ name, rate, applyToAll, collectionMethod }: Partial<TaxInput>) => ({
  name: name?.trim(),
  rate,
  apply_to_all: applyToAll,
  collection_method: collectionMethod,
})

export async function createTax(input: TaxInput, id: string = generateUUID()): Promise<Tax> {
  const now = new Date().toISOString()
  const row = {
    ...toColumns(input),
    name: input.name.trim(),
    id,
    user_id: await requireUserId(),
    location_id: getCurrentLocationId(),
    created_at: now,
    updated_at: now,
  }
  return createWhole('pos_taxes', id, async () => {
    const { data } = await supabase.from('pos_taxes').insert(row).select().maybeSingle().throwOnError()
    if (!data) throw new Error('Failed to create tax')
    return cacheTax(data, await addTaxItems(id, input, now))
  })
}

/** The items that are taxed change together with the rest. */
export async function updateTax(taxId: string, edit: Edit<TaxInput>): Promise<Tax> {
  const location_id = getCurrentLocationId()
  const toLinks = ({ itemIds }: Partial<TaxInput>) => itemIds?.map((item_id) => ({ item_id, location_id }))
  const { record } = await changeRecord('pos_taxes', taxId, convertEdit(edit, toColumns), {
    pos_tax_items: { loaded: toLinks(edit.loaded), changed: toLinks(edit.changed) },
  })
  return normalizeTaxRow(record)
}

/** Its items stay stored. */
export async function archiveTax(taxId: string): Promise<void> {
  const changes = { is_active: false, updated_at: new Date().toISOString() }
  await supabase.from('pos_taxes').update(changes).eq('id', taxId).throwOnError()
  await safeExecuteQuery('UPDATE pos_taxes SET is_active = 0 WHERE id = ?', [taxId])
}
