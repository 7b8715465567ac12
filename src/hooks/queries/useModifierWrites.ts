/*
 * Creates, changes and deletes modifier groups, and sets which groups belong to an item. After
 * each successful write, cached lists that no component uses are thrown away. Lists in use are
 * kept, and corrected at once where a group itself has changed; the refresh covers the whole
 * family.
 */
import {
  createModifierGroup,
  deleteModifierGroup,
  setItemModifierGroups,
  updateModifierGroup,
} from '@/services/domain/modifier-service/changes'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { ModifierGroup } from '@/types/modifier'

import { dropFromLists, showInLists } from './shown-lists'
import { type RecordEdit, useWrite } from './useWrite'

const { modifiers } = queryKeys

/** A closed sheet would open with its old prices, and could charge them before the new ones arrive. */
const dropUnshown = () =>
  queryClient.removeQueries({
    queryKey: modifiers.lists(),
    // Without observers no mounted component uses the list, so removing it takes nothing off the
    // screen.
    predicate: (query) => query.getObserversCount() === 0,
  })

/**
 * Dropping comes first, so only the lists still in use need correcting.
 */
function show(group: ModifierGroup) {
  dropUnshown()
  showInLists(modifiers.lists(), group)
}

const refresh = [modifiers.all()]

export const useCreateModifierGroup = () =>
  useWrite({
    write: createModifierGroup,
    onDone: show,
    refresh,
    success: 'Modifier group created',
    failure: 'Failed to create modifier group',
  })

export const useUpdateModifierGroup = () =>
  useWrite({
    write: ({ id, edit }: RecordEdit<typeof updateModifierGroup>) => updateModifierGroup(id, edit),
    isRepeatable: true,
    refresh,
    onDone(group) {
      show(group)
      queryClient.setQueryData(modifiers.detail(group.id), group)
    },
    success: 'Modifier group updated',
    failure: 'Failed to update modifier group',
  })

export const useDeleteModifierGroup = () =>
  useWrite({
    write: deleteModifierGroup,
    isRepeatable: true,
    onDone(_, id) {
      dropUnshown()
      dropFromLists(modifiers.lists(), id)
    },
    refresh,
    success: 'Modifier group deleted',
    failure: 'Failed to delete modifier group',
  })

/**
 * No row is corrected here, because the link between item and groups has changed and not a group.
 * Lists in use wait for the refresh.
 */
export const useSetItemModifierGroups = () =>
  useWrite({
    write: ({
      itemId,
      groupIds,
      loadedIds,
    }: Record<'groupIds' | 'loadedIds', string[]> & { itemId: string }) =>
      setItemModifierGroups(itemId, groupIds, loadedIds),
    isRepeatable: true,
    onDone: dropUnshown,
    refresh,
    failure: 'Failed to update item modifiers',
  })
