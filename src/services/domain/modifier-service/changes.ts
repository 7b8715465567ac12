import { generateUUID } from '@/services/domain/shared/catalog-copies'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { ModifierGroup } from '@/types/modifier'
import { type Edit, NO_EDIT } from '@/utils/changes'

import { amongIds } from '@/services/domain/shared/scope'
import { cacheGroups, toGroup } from './local-groups'
import { createWhole, requireUserId } from '@/services/domain/shared/backend-reads'
import { changeRecord } from '@/services/domain/shared/change-record'
import { resolveValidLocationIdForUser } from '@/services/domain/location-service/valid-location'

type GroupTable = Database['public']['Tables']['pos_modifier_groups']

// Changes: backend only

interface OptionInput {
  /** Drawn by the form: sent again after a lost answer, the option is stored once. */
  id?: string
  name: string
  /** As typed: what is no number is free. */
  price?: number | string | null
  is_default?: boolean
  sort_order?: number
}

const now = () => new Date().toISOString()

const toOptions = (options: readonly OptionInput[]) =>
  options
    .filter(({ name }) => name.trim())
    .map(({ id, name, price, is_default, sort_order }, index) => ({
      id: id ?? generateUUID(),
      name: name.trim(),
      price: Number(price) || 0,
      is_default: is_default ?? false,
      sort_order: sort_order ?? index,
    }))

async function addOptions(group_id: string, user_id: string, options: readonly OptionInput[]) {
  const rows = toOptions(options).map((option) => ({ ...option, group_id, user_id }))
  if (rows.length === 0) return []
  const { data } = await supabase.from('pos_modifier_options').insert(rows).select().throwOnError()
  return data
}

async function cacheGroup(group: ModifierGroup): Promise<ModifierGroup> {
  await cacheGroups([group], amongIds('id', [group.id]))
  return group
}

type GroupInput = Omit<GroupTable['Insert'], 'user_id' | 'location_id'> & {
  options?: readonly OptionInput[]
}

export async function createModifierGroup({ options = [], ...fields }: GroupInput): Promise<ModifierGroup> {
  const userId = await requireUserId()
  const id = fields.id ?? generateUUID()
  const location_id = await resolveValidLocationIdForUser(userId)
  const group = await createWhole('pos_modifier_groups', id, async () => {
    const row = { ...fields, id, user_id: userId, location_id, is_active: true }
    const { data } = await supabase.from('pos_modifier_groups').insert(row).select().single().throwOnError()
    return toGroup(data, await addOptions(id, userId, options))
  })
  return cacheGroup(group)
}

type GroupFields = GroupTable['Update'] & { options?: readonly OptionInput[] }

export async function updateModifierGroup(id: string, { loaded, changed }: Edit<GroupFields>) {
  await requireUserId()
  const { options: before = [], min_selection: _, ...loadedFields } = loaded
  const { options: after = [], ...fields } = changed
  const { record, lists } = await changeRecord(
    'pos_modifier_groups',
    id,
    { loaded: loadedFields, changed: fields },
    {
      pos_modifier_options: {
        loaded: toOptions(before).map(({ sort_order: _order, ...option }) => option),
        changed: toOptions(after),
      },
    },
  )
  return toGroup(record, lists.pos_modifier_options)
}

/** Its options and links stay stored; nobody is offered them. */
export async function deleteModifierGroup(id: string): Promise<true> {
  const own = { id, user_id: await requireUserId() }
  const changes = { is_active: false, updated_at: now() }
  await supabase.from('pos_modifier_groups').update(changes).match(own).throwOnError()
  await safeExecuteQuery('UPDATE pos_modifier_groups SET is_active = 0 WHERE id = ?', [id])
  return true
}

/** In the order of `groupIds`. Groups that were linked since `loadedIds` were read stay with the item. */
export async function setItemModifierGroups(
  itemId: string,
  groupIds: readonly string[],
  loadedIds: readonly string[] = [],
): Promise<true> {
  await requireUserId()
  await changeRecord('pos_items', itemId, NO_EDIT, {
    pos_item_modifier_groups: {
      loaded: loadedIds.map((group_id) => ({ group_id })),
      changed: groupIds.map((group_id, sort_order) => ({ group_id, sort_order })),
    },
  })
  return true
}
