// Only a browser can reload the app while somebody works with it (`device/page.web.ts`).

const tasks = new Set<() => void>()

/** Runs the task before the page is reloaded. The last one added runs first. Returns the function that removes it. */
export function whenPageEnds(task: () => void): () => void {
  const own = () => task()
  tasks.add(own)
  return () => void tasks.delete(own)
}

export function endPage(): void {
  for (const task of [...tasks].reverse()) task()
}
