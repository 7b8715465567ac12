/*
 * Hooks that create, change, add and remove units of measure, all through `useWrite`. Creating and
 * updating put the answered unit into cached lists at once and then mark those lists stale, while
 * the other three only mark them. Which keys are stale is worked out from the answer or the input,
 * since a user's units and the system's units are cached under separate keys.
 */
import {
  addSystemUnitToUserCatalog,
  initializeGlobalSystemUnits,
  removeUnitFromUserCatalog,
} from '@/services/domain/pos-service/unit-catalog'
import { createUnit, updateUnit } from '@/services/domain/pos-service/units'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Unit } from '@/types/catalog'
import { reasonOf } from '@/utils/errors'

import { showInLists } from './shown-lists'
import { type RecordEdit, useWrite } from './useWrite'

const { units } = queryKeys

/**
 * A system unit stands in two places, so both keys are named. For a unit of user 'u1' with
 * `is_system` false, the result is `units.all('u1')` alone.
 */
const listsWith = (unit: Unit) => [units.all(unit.user_id), ...(unit.is_system ? [units.system()] : [])]

/**
 * A list that was not loaded stays undefined, so that one unit is not taken for the whole list. A
 * unit with the same id is dropped before the new one is appended, so it stands there once.
 */
export const useCreateUnit = () =>
  useWrite({
    write: createUnit,
    // The refresh loads the whole catalog: until it has, a picker would offer to create the same unit again.
    onDone: (made) =>
      queryClient.setQueryData<Unit[]>(
        units.list({ userId: made.user_id, includeInactive: false }),
        (list) => list && [...list.filter(({ id }) => id !== made.id), made],
      ),
    refresh: listsWith,
    success: 'Unit created successfully',
    failure: 'Failed to create unit',
  })

export const useUpdateUnit = () =>
  useWrite({
    write: ({ id, edit }: RecordEdit<typeof updateUnit>) => updateUnit(id, edit),
    isRepeatable: true,
    onDone(unit) {
      queryClient.setQueryData(units.detail(unit.id, unit.user_id), unit)
      showInLists(units.lists(unit.user_id), unit)
    },
    refresh: listsWith,
    success: 'Unit updated successfully',
    failure: 'Failed to update unit',
  })

export const useAddSystemUnitToUserCatalog = () =>
  useWrite({
    write: ({ systemUnitId, userId }: { systemUnitId: string; userId: string }) =>
      addSystemUnitToUserCatalog(systemUnitId, userId),
    // The answer is not needed here: the input already says whose catalog has grown.
    refresh: (_, { userId }) => [units.all(userId)],
    success: ({ name }) => `Added "${name}" to your units catalog`,
    failure: (error) => reasonOf(error, 'Failed to add unit to catalog'),
  })

/** Answers false when nothing was removed. */
export const useRemoveUnitFromUserCatalog = () =>
  useWrite({
    write: ({ unitId, userId }: { unitId: string; userId: string }) =>
      removeUnitFromUserCatalog(unitId, userId),
    isRepeatable: true,
    // False is an answer and not an error, so `onSuccess` runs for it as well. The empty array
    // then refreshes nothing, and the undefined text below shows no toast.
    refresh: (isRemoved, { userId }) => (isRemoved ? [units.all(userId)] : []),
    success: (isRemoved) => (isRemoved ? 'Unit removed from your catalog' : undefined),
    failure: 'Failed to remove unit from catalog',
  })

export const useInitializeGlobalSystemUnits = () =>
  useWrite<void, boolean>({
    write: initializeGlobalSystemUnits,
    // As with a removal, false passes silently; the `failure` text appears only when the service
    // throws.
    refresh: (isDone) => (isDone ? [units.system()] : []),
    success: (isDone) => (isDone ? 'Global system units initialized successfully' : undefined),
    failure: 'Failed to initialize system units',
  })
