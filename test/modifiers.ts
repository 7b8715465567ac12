/*
 * Builds modifier options and groups for tests from defaults that the caller overrides field by
 * field. The name serves as the id too, so two of the same name share an id, while owners are
 * random unless given.
 */
import { randomUUID } from 'node:crypto'

import type { ModifierGroup, ModifierOption } from '@/types/modifier'

export const anOption = (name: string, over: Partial<ModifierOption> = {}): ModifierOption => ({
  id: name,
  group_id: randomUUID(),
  user_id: randomUUID(),
  name,
  price: 0,
  is_default: false,
  sort_order: 0,
  is_active: true,
  ...over,
})

/** An optional choice of any number. */
export const aGroup = (
  name: string,
  options: ModifierOption[],
  over: Partial<ModifierGroup> = {},
): ModifierGroup => ({
  id: name,
  name,
  user_id: randomUUID(),
  type: 'addon',
  min_selection: 0,
  max_selection: null,
  is_required: false,
  sort_order: 0,
  is_active: true,
  options,
  ...over,
})
