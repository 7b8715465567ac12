import { useCallback, useState } from 'react'

/** State that starts afresh whenever `basis` is another. */
export function useFreshState<State>(basis: unknown, start: State) {
  const [held, setHeld] = useState({ basis, state: start })
  // Set while drawing, it takes the place of this drawing: nobody sees the old state on a new basis.
  if (held.basis !== basis) setHeld({ basis, state: start })

  const change = useCallback(
    (next: (state: State) => State) => setHeld((latest) => ({ ...latest, state: next(latest.state) })),
    [],
  )
  return [held.state, change] as const
}
