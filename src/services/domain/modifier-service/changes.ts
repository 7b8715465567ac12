import { generateUUID } from '@/services/domain/shared/copies'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { ModifierGroup } from '@/types/modifier'

import { amongIds } from '@/services/domain/shared/scope'
import { cacheGroups, cacheLinks, toGroup } from './copies'
import { createWhole, requireUserId } from '@/services/domain/shared/backend-reads'
import { resolveValidLocationIdForUser } from '@/services/domain/location-service/valid-location'

type GroupTable = Database['public']['Tables']['pos_modifier_groups']

// Changes: backend only

interface OptionInput {
  name: string
  /** As typed: what is no number is free. */
  price?: number | string | null
  is_default?: boolean
  sort_order?: number
}

const now = () => new Date().toISOString()

/** All with one time, by which they are told from the options that they replace. */
async function addOptions(
  groupId: string,
  userId: string,
  options: readonly OptionInput[],
  createdAt: string,
) {
  const rows = options
    .filter(({ name }) => name.trim())
    .map((option, index) => ({
      group_id: groupId,
      user_id: userId,
      name: option.name.trim(),
      price: Number(option.price) || 0,
      is_default: option.is_default ?? false,
      sort_order: option.sort_order ?? index,
      created_at: createdAt,
    }))
  if (rows.length === 0) return []
  const { data } = await supabase.from('pos_modifier_options').insert(rows).select().throwOnError()
  return data
}

/** The new options are safe before an old one goes. */
async function replaceGroupOptions(groupId: string, userId: string, options: readonly OptionInput[]) {
  const createdAt = now()
  const added = await addOptions(groupId, userId, options, createdAt)
  await supabase
    .from('pos_modifier_options')
    .delete()
    .match({ group_id: groupId, user_id: userId })
    .neq('created_at', createdAt)
    .throwOnError()
  return added
}

async function keepGroup(group: ModifierGroup): Promise<ModifierGroup> {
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
    return toGroup(data, await addOptions(id, userId, options, now()))
  })
  return keepGroup(group)
}

/** Without `options`, they stay as they are. */
export async function updateModifierGroup(
  id: string,
  { options, ...fields }: GroupTable['Update'] & { options?: readonly OptionInput[] },
): Promise<ModifierGroup> {
  const userId = await requireUserId()
  const { data } = await supabase
    .from('pos_modifier_groups')
    .update({ ...fields, updated_at: now() })
    .match({ id, user_id: userId })
    .select('*, options:pos_modifier_options(*)')
    .single()
    .throwOnError()
  const { options: present, ...row } = data
  return keepGroup(toGroup(row, options ? await replaceGroupOptions(id, userId, options) : present))
}

/** Its options and links stay stored; nobody is offered them. */
export async function deleteModifierGroup(id: string): Promise<true> {
  const own = { id, user_id: await requireUserId() }
  const changes = { is_active: false, updated_at: now() }
  await supabase.from('pos_modifier_groups').update(changes).match(own).throwOnError()
  await safeExecuteQuery('UPDATE pos_modifier_groups SET is_active = 0 WHERE id = ?', [id])
  return true
}

/** In the given order. The new links are safe before an old one goes. */
export async function setItemModifierGroups(itemId: string, groupIds: readonly string[]): Promise<true> {
  const own = { item_id: itemId, user_id: await requireUserId() }
  const created_at = now()
  const rows = groupIds.map((group_id, sort_order) => ({ ...own, group_id, sort_order, created_at }))
  const { data: links } =
    rows.length > 0
      ? await supabase.from('pos_item_modifier_groups').insert(rows).select().throwOnError()
      : { data: [] }
  await supabase
    .from('pos_item_modifier_groups')
    .delete()
    .match(own)
    .neq('created_at', created_at)
    .throwOnError()
  await cacheLinks(links, { where: 'item_id = ?', values: [itemId] })
  return true
}
