type Work = () => void | Promise<void>

async function timeOf(work: Work): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

const median = (times: number[]) => [...times].sort((a, b) => a - b)[Math.floor(times.length / 2)]!

/** For work whose baseline cannot exist beside it. The first half of the rounds only warms up. */
export async function medianTimeOf(work: Work, rounds = 60): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) times.push(await timeOf(work))
  return median(times.slice(rounds / 2))
}

export interface Measurement {
  name: string
  work: Work
  /** What the work is compared with, in the same run on the same machine. */
  baseline: { name: string; work: Work }
  /** Runs before every timed part. */
  prepare?: Work
  /** The most that the work may take, as a multiple of its baseline. */
  aim: number
  rounds?: number
}

/** The first round only warms up. Prints one line. */
export async function measure({ name, work, baseline, prepare, aim, rounds = 9 }: Measurement) {
  const times: number[] = []
  const baselineTimes: number[] = []
  for (let round = 0; round <= rounds; round++) {
    await prepare?.()
    baselineTimes.push(await timeOf(baseline.work))
    await prepare?.()
    times.push(await timeOf(work))
  }
  const taken = median(times.slice(1))
  const ratio = taken / median(baselineTimes.slice(1))
  console.log(`${name}: ${taken.toFixed(1)} ms, ${ratio.toFixed(2)} × ${baseline.name} (aim: at most ${aim})`)
}

/** A guess for a Cortex-A53 running Hermes against a server's core running V8: to be replaced by a measured one. */
const tabletFactor = 20

export interface TouchMeasurement {
  name: string
  /** Gets the number of its round. */
  work: (round: number) => void
  /** Runs after every timed part. */
  tidy?: () => void
  /** What a person at a cheap tablet does not notice. */
  limitMs: number
  rounds?: number
}

/** For what happens between a touch and the next picture. Prints one line. */
export async function measureTouch({ name, work, tidy, limitMs, rounds = 100 }: TouchMeasurement) {
  const times: number[] = []
  for (let round = 0; round < 2 * rounds; round++) {
    times.push(await timeOf(() => work(round)))
    tidy?.()
  }
  const taken = median(times.slice(rounds))
  const onTablet = (taken * tabletFactor).toFixed(1)
  console.log(
    `${name}: ${taken.toFixed(2)} ms, some ${onTablet} ms on a cheap tablet (aim: under ${limitMs})`,
  )
}
