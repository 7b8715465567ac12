/*
 * Keeps the ids of the ticked rows in a Set, which each change replaces with a new one so that
 * React sees it.
 */
import { useState } from 'react'

/** What is ticked stays so while a search hides it. */
export function useSelection(shown: readonly { id: string }[]) {
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const isAllSelected = selected.size === shown.length
  return {
    selected,
    isAllSelected,
    toggleAll: () => setSelected(new Set(isAllSelected ? [] : shown.map(({ id }) => id))),
    toggle: (id: string) =>
      setSelected((held) => {
        const next = new Set(held)
        // delete returns false when the id wasn't held, and only then is it added.
        if (!next.delete(id)) next.add(id)
        return next
      }),
  }
}
