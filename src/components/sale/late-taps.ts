const underWay = new Set<Promise<boolean>>()

/** Right after a start, a tap on an item waits until its options are known. Answers whether the item was added. */
export function noteLateTap(tap: Promise<boolean>): void {
  underWay.add(tap)
  const forget = () => void underWay.delete(tap)
  tap.then(forget, forget)
}

/**
 * Null when no tap is on its way: a sale that is charged before would leave its last item to the next customer. False when
 * one has opened a picker or a notice instead.
 */
export const whenTapsAreIn = (): Promise<boolean> | null =>
  underWay.size > 0 ? Promise.all(underWay).then((added) => added.every(Boolean)) : null
