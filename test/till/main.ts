import { fork } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'

import startBackend from '../backend-setup'
import type { Day } from './play'
import { tellDay } from './play'

// `npm run till -- 1 200` plays the days of these seeds, and tells those that have ended wrong.

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { lanes: { type: 'string', default: String(availableParallelism()) } },
})
const [first = 1, last = first] = positionals.map(Number)
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)

async function playInLane(onPlayed: (day: Day) => void) {
  const lane = fork(join(__dirname, 'lane.ts'), {
    execArgv: ['--import', 'tsx'],
    env: { ...process.env, TEST_BACKEND: await startBackend() },
  })
  const death = new Promise<null>((resolve) => lane.once('exit', () => resolve(null)))
  for (let seed = seeds.shift(); seed !== undefined; seed = seeds.shift()) {
    const played = new Promise<Day>((resolve) => lane.once('message', resolve))
    lane.send({ seed })
    const day = await Promise.race([played, death])
    if (!day) throw new Error(`The process that played day ${seed} has died`)
    onPlayed(day)
  }
  lane.kill()
}

async function main() {
  const startedAt = Date.now()
  const count = seeds.length
  const wrong: Day[] = []
  const lanes = Array.from({ length: Math.min(Number(values.lanes), count) }, () =>
    playInLane((day) => {
      if (day.wrongs.length === 0) return
      wrong.push(day)
      console.log(`${tellDay(day)}\n`)
    }),
  )
  await Promise.all(lanes)

  const classes = new Map<string, number>()
  for (const text of wrong.flatMap(({ wrongs }) => wrongs)) {
    const name = text.split(':')[0]!
    classes.set(name, (classes.get(name) ?? 0) + 1)
  }
  const sorted = [...classes].sort(([, one], [, other]) => other - one)
  console.log(sorted.map(([name, times]) => `${name} ${times} times`).join(', '))
  const minutes = ((Date.now() - startedAt) / 60_000).toFixed(1)
  const listed = wrong.map(({ seed }) => seed).sort((one, other) => one - other)
  console.log(`${count} days in ${minutes} minutes, ${wrong.length} wrong: ${listed.join(' ') || 'none'}`)
  process.exit(wrong.length > 0 ? 1 : 0)
}

main().catch((error) => {
  console.error(error)
  process.exit(1)
})
