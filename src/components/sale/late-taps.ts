const underWay = new Set<Promise<boolean>>()

/** Right after a start, a tap waits until the item's options are loaded. `tap` tells whether the item was added. */
export function noteLateTap(tap: Promise<boolean>): void {
  underWay.add(tap)
  const forget = () => void underWay.delete(tap)
  tap.then(forget, forget)
}

/**
 * A charge waits for taps that are under way. Otherwise their items would land in the next customer's sale. Null when
 * there are none, false when one has opened a picker or a notice instead.
 */
export const whenTapsAreIn = (): Promise<boolean> | null =>
  underWay.size > 0 ? Promise.all(underWay).then((added) => added.every(Boolean)) : null
