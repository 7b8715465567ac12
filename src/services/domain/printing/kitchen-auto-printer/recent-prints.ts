import type { DepartmentPrintGroup } from './lines'

const DUPLICATE_WITHIN_MS = 8000

/** When each slip was last sent. Slips, not tickets: a second try brings only what did not come out. */
const sentAt = new Map<string, number>()

const departmentKeyOf = ({ departmentId, departmentName }: DepartmentPrintGroup) =>
  `${departmentId}:${departmentName}`

/** `request` is all else that tells one print from another. */
export function buildPrintSignature(request: unknown, groups: DepartmentPrintGroup[]): string {
  const sorted = [...groups].sort((a, b) => departmentKeyOf(a).localeCompare(departmentKeyOf(b)))
  const linesOf = ({ items }: DepartmentPrintGroup) =>
    items.map(({ itemName, quantity, note, modifiers }) => [itemName, quantity, note ?? '', modifiers ?? []])
  return JSON.stringify([request, sorted.map((group) => [departmentKeyOf(group), linesOf(group)])])
}

/** Returns the slips that were not sent just now, and counts them as sent until they are released. */
export function claimSlips(request: unknown, groups: DepartmentPrintGroup[], now: number) {
  for (const [key, time] of sentAt) {
    // Either way: the device's clock may have been set back.
    if (Math.abs(now - time) >= DUPLICATE_WITHIN_MS) sentAt.delete(key)
  }
  const signature = buildPrintSignature(request, groups)
  const keyOf = (group: DepartmentPrintGroup) => signature + departmentKeyOf(group)
  const claimed = groups.filter((group) => !sentAt.has(keyOf(group)))
  for (const group of claimed) sentAt.set(keyOf(group), now)

  function release(failed: DepartmentPrintGroup[]): void {
    // A slow failure must not release what a later request has claimed.
    for (const key of failed.map(keyOf)) if (sentAt.get(key) === now) sentAt.delete(key)
  }
  return { claimed, release }
}
