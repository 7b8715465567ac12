// Only a browser loads the app anew while somebody works with it: `device/page.web.ts` tells of it.

const tasks = new Set<() => void>()

/** Runs it when the page goes, before whatever was handed in earlier. Gives the way to take it back. */
export function whenPageEnds(task: () => void): () => void {
  const own = () => task()
  tasks.add(own)
  return () => void tasks.delete(own)
}

export function endPage(): void {
  for (const task of [...tasks].reverse()) task()
}
