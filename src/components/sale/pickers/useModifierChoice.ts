import {
  chosenModifiers,
  findUnmetGroup,
  groupMax,
  toggleOption,
  type ModifierSelection,
} from '@/services/domain/cart/modifier-rules'
import { showAlert } from '@/services/platform/device/alert'
import type { ModifierGroup } from '@/types/modifier'

import { useFreshState } from '@/hooks/useFreshState'

/** The options that the cashier picks. When `basis` changes, the choice returns to `start`. */
export function useModifierChoice(groups: ModifierGroup[], basis: unknown, start: ModifierSelection) {
  const [selection, change] = useFreshState(basis, start)

  const toggle = (group: ModifierGroup, optionId: string) => {
    if (toggleOption(selection, group, optionId) === selection) {
      return showAlert('Limit reached', `You can pick up to ${groupMax(group)} for ${group.name}.`)
    }
    // Two quick taps may come before the first one is drawn.
    change((latest) => toggleOption(latest, group, optionId))
  }

  return {
    selection,
    toggle,
    unmetGroup: findUnmetGroup(groups, selection),
    modifiers: chosenModifiers(groups, selection),
  }
}
