/** Runs this many tasks at once. The others wait in their order, and are told so. */
export function createTurns(atOnce: number) {
  let underWay = 0
  const waiting: (() => void)[] = []
  return async <Result>(work: (hasWaited: boolean) => Promise<Result>): Promise<Result> => {
    const hasWaited = underWay >= atOnce
    if (!hasWaited) underWay++
    else await new Promise<void>((begin) => waiting.push(begin))
    try {
      return await work(hasWaited)
    } finally {
      const next = waiting.shift()
      if (next) next()
      else underWay--
    }
  }
}
