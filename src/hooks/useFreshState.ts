import { useCallback, useState } from 'react'

/** State that starts afresh whenever `basis` is another. */
export function useFreshState<State>(basis: unknown, start: State) {
  const [current, setCurrent] = useState({ basis, state: start })
  // Set during rendering, not in an effect: the old state is never shown with a new basis.
  if (current.basis !== basis) setCurrent({ basis, state: start })

  const change = useCallback(
    (next: (state: State) => State) => setCurrent((latest) => ({ ...latest, state: next(latest.state) })),
    [],
  )
  return [current.state, change] as const
}
