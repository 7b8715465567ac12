import { pause } from '@/utils/time'

/** Less than a frame, so that a touch during long work is answered at once. */
const SLICE_MS = 8

/** A pause in which the screen can react. */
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
