import { queryRecords } from '@/services/platform/database/records'
import type { Database } from '@/types/database'
import type { ModifierGroup, ModifierGroupType } from '@/types/modifier'

import { amongIds, type Condition, replaceCopies } from '@/services/domain/shared/scope'

type Tables = Database['public']['Tables']
type GroupRow = Tables['pos_modifier_groups']['Row']
type OptionRow = Tables['pos_modifier_options']['Row']
export type ItemModifierLink = Tables['pos_item_modifier_groups']['Row']

// The copies of modifiers on this device

function withoutSyncStatus<Row extends object>(row: Row): Row {
  const { sync_status: _, ...fields } = row as Row & { sync_status?: unknown }
  return fields as Row
}

/**
 * With its active options in order. A row of the backend and its copy give equal groups: any difference would
 * clear what the cashier has chosen in an open sheet.
 */
export const toGroup = (row: GroupRow, options: readonly OptionRow[]): ModifierGroup => ({
  ...withoutSyncStatus(row),
  type: (row.type || 'addon') as ModifierGroupType,
  is_required: Boolean(row.is_required),
  is_active: Boolean(row.is_active),
  options: options
    .filter((option) => option.group_id === row.id && option.is_active)
    .map((option) => ({
      ...withoutSyncStatus(option),
      is_default: Boolean(option.is_default),
      is_active: true,
    }))
    .sort((one, other) => one.sort_order - other.sort_order),
})

/** The options go first: a group that was opened before they are there would offer nothing. */
export async function cacheGroups(groups: readonly ModifierGroup[], condition: Condition) {
  const ofGroups = amongIds(
    'group_id',
    groups.map(({ id }) => id),
  )
  const options = groups.flatMap((group) => group.options)
  if (!(await replaceCopies('pos_modifier_options', options, ofGroups, 'synced'))) {
    console.warn('Failed to cache modifier options offline')
  }
  if (!(await replaceCopies('pos_modifier_groups', groups, condition, 'synced'))) {
    console.warn('Failed to cache modifier groups offline')
  }
}

export async function cacheLinks(links: readonly ItemModifierLink[], condition: Condition) {
  if (!(await replaceCopies('pos_item_modifier_groups', links, condition, 'synced'))) {
    console.warn('Failed to cache item modifier links offline')
  }
}

export async function readLocalGroups({ where, values }: Condition): Promise<ModifierGroup[]> {
  const groups = await queryRecords<GroupRow>('pos_modifier_groups', where, values, 'sort_order, name')
  const ofGroups = amongIds(
    'group_id',
    groups.map(({ id }) => id),
  )
  const options = await queryRecords<OptionRow>('pos_modifier_options', ofGroups.where, ofGroups.values)
  return groups.map((group) => toGroup(group, options))
}
