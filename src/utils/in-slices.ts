import { pause } from '@/utils/time'

/** Less than a frame: a touch that comes in the middle of long work is answered without a visible wait. */
const SLICE_MS = 8

/** A pause in which the screen answers what waits. */
export const yieldToTouches = () => pause(0)

/** Works through a long list without holding up the screen. */
export async function forEachInSlices<Row>(
  rows: readonly Row[],
  work: (row: Row, index: number) => void,
): Promise<void> {
  let sliceEnd = Date.now() + SLICE_MS
  for (const [index, row] of rows.entries()) {
    work(row, index)
    if (Date.now() < sliceEnd) continue
    await yieldToTouches()
    sliceEnd = Date.now() + SLICE_MS
  }
}
