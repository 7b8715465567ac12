import { fork } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { basename, join } from 'node:path'
import { parseArgs } from 'node:util'

import startBackend from './backend-setup'

/** A random evening, day or month that was played: the same one for the same seed. */
export interface Run {
  seed: number
  /** A line for each thing that happened. */
  story: string[]
  /** Each in words that begin with its class. Empty when all is well. */
  wrongs: string[]
}

/** What a person reads about a run that has ended wrong. */
export const tellRun = ({ seed, story, wrongs }: Run): string =>
  [`Seed ${seed}`, ...story, 'What is wrong:', ...wrongs.map((wrong) => `    ${wrong}`)].join('\n')

/** For a program of its own: plays the seeds that it is sent, on the backend that it was started with. */
export function playSentSeeds(play: (seed: number) => Promise<Run>): void {
  console.log = () => undefined
  process.once('disconnect', () => process.exit())
  process.on('message', ({ seed }: { seed: number }) => {
    play(seed).then(
      (run) => process.send!(run),
      (error: Error) => {
        const { stack } = error.cause instanceof Error ? error.cause : error
        process.send!({ seed, story: [error.message], wrongs: [`NOT PLAYED: ${stack}`] })
      },
    )
  })
}

/** Plays the seeds of the command line, "1 200", side by side, and tells those that have ended wrong. */
export async function playSeeds(folder: string): Promise<void> {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: { lanes: { type: 'string', default: String(availableParallelism()) } },
  })
  const [first = 1, last = first] = positionals.map(Number)
  const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)
  const count = seeds.length
  const startedAt = Date.now()
  const wrong: Run[] = []

  /** A lane is a process with a backend of its own. It plays one seed after another. */
  async function playInLane() {
    const lane = fork(join(folder, 'lane.ts'), {
      execArgv: ['--import', 'tsx'],
      env: { ...process.env, TEST_BACKEND: await startBackend() },
    })
    const death = new Promise<null>((resolve) => lane.once('exit', () => resolve(null)))
    for (let seed = seeds.shift(); seed !== undefined; seed = seeds.shift()) {
      const played = new Promise<Run>((resolve) => lane.once('message', resolve))
      lane.send({ seed })
      const run = await Promise.race([played, death])
      if (!run) throw new Error(`The process that played seed ${seed} has died`)
      if (run.wrongs.length === 0) continue
      wrong.push(run)
      console.log(`${tellRun(run)}\n`)
    }
    lane.kill()
  }
  await Promise.all(Array.from({ length: Math.min(Number(values.lanes), count) }, playInLane))

  const classes = new Map<string, number>()
  for (const text of wrong.flatMap(({ wrongs }) => wrongs)) {
    const name = text.split(':')[0]!
    classes.set(name, (classes.get(name) ?? 0) + 1)
  }
  const sorted = [...classes].sort(([, one], [, other]) => other - one)
  console.log(sorted.map(([name, times]) => `${name} ${times} times`).join(', '))
  const minutes = ((Date.now() - startedAt) / 60_000).toFixed(1)
  const listed = wrong.map(({ seed }) => seed).sort((one, other) => one - other)
  const ended = `${wrong.length} wrong: ${listed.join(' ') || 'none'}`
  console.log(`${basename(folder)}: ${count} seeds in ${minutes} minutes, ${ended}`)
  process.exit(wrong.length > 0 ? 1 : 0)
}
