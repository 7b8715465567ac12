/** How a row of pills lies in its bar. */
export interface PillRow {
  offset: number
  barWidth: number
  contentWidth: number
}

/** A pill brought into view keeps this distance from the edge, where the fade would cover it. */
const EDGE_ROOM = 20
const FADE_FROM = 10

/** Where to scroll so that a pill is seen whole; null when it is already. */
export function offsetToShow(
  pill: { x: number; width: number } | undefined,
  { offset, barWidth, contentWidth }: PillRow,
): number | null {
  if (!pill || barWidth === 0) return null
  const end = pill.x + pill.width
  if (pill.x < offset + EDGE_ROOM) return Math.max(0, pill.x - EDGE_ROOM)
  if (end > offset + barWidth - EDGE_ROOM) {
    return Math.min(contentWidth - barWidth, end - barWidth + EDGE_ROOM)
  }
  return null
}

/** On which sides there is more to see. */
export function fadesOf({ offset, barWidth, contentWidth }: PillRow) {
  const hidden = contentWidth - barWidth
  return {
    left: hidden > FADE_FROM && offset > FADE_FROM,
    right: hidden > FADE_FROM && offset < hidden - FADE_FROM,
  }
}
