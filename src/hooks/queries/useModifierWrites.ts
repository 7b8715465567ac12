import {
  createModifierGroup,
  deleteModifierGroup,
  setItemModifierGroups,
  updateModifierGroup,
} from '@/services/domain/modifier-service/changes'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { type Change, useWrite } from './useWrite'

const { modifiers } = queryKeys

export const useCreateModifierGroup = () =>
  useWrite({
    write: createModifierGroup,
    refresh: [modifiers.all()],
    success: 'Modifier group created',
    failure: 'Failed to create modifier group',
  })

export const useUpdateModifierGroup = () =>
  useWrite({
    write: ({ id, data }: Change<typeof updateModifierGroup>) => updateModifierGroup(id, data),
    isRepeatable: true,
    onDone: (group) => queryClient.setQueryData(modifiers.detail(group.id), group),
    refresh: [modifiers.all()],
    success: 'Modifier group updated',
    failure: 'Failed to update modifier group',
  })

export const useDeleteModifierGroup = () =>
  useWrite({
    write: deleteModifierGroup,
    isRepeatable: true,
    refresh: [modifiers.all()],
    success: 'Modifier group deleted',
    failure: 'Failed to delete modifier group',
  })

export const useSetItemModifierGroups = () =>
  useWrite({
    write: ({ itemId, groupIds }: { itemId: string; groupIds: string[] }) =>
      setItemModifierGroups(itemId, groupIds),
    isRepeatable: true,
    refresh: [modifiers.all()],
    failure: 'Failed to update item modifiers',
  })
