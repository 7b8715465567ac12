import { fork } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'

import startBackend from '../backend-setup'
import type { Evening } from './play'
import { tellEvening } from './tell'

// `npm run evening -- 1 200` plays the evenings of these seeds, and tells those that have ended wrong.

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { lanes: { type: 'string', default: String(availableParallelism()) } },
})
const [first = 1, last = first] = positionals.map(Number)
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)

async function playInLane(onPlayed: (evening: Evening) => void) {
  const lane = fork(join(__dirname, 'lane.ts'), {
    execArgv: ['--import', 'tsx'],
    env: { ...process.env, TEST_BACKEND: await startBackend() },
  })
  const death = new Promise<null>((resolve) => lane.once('exit', () => resolve(null)))
  for (let seed = seeds.shift(); seed !== undefined; seed = seeds.shift()) {
    const played = new Promise<Evening>((resolve) => lane.once('message', resolve))
    lane.send({ seed })
    const evening = await Promise.race([played, death])
    if (!evening) throw new Error(`The process that played evening ${seed} has died`)
    onPlayed(evening)
  }
  lane.kill()
}

async function main() {
  const startedAt = Date.now()
  const count = seeds.length
  const wrong: Evening[] = []
  const lanes = Array.from({ length: Math.min(Number(values.lanes), count) }, () =>
    playInLane((evening) => {
      if (evening.wrongs.length === 0) return
      wrong.push(evening)
      console.log(`${tellEvening(evening)}\n`)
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
  console.log(`${count} evenings in ${minutes} minutes, ${wrong.length} wrong: ${listed.join(' ') || 'none'}`)
  process.exit(wrong.length > 0 ? 1 : 0)
}

main().catch((error) => {
  console.error(error)
  process.exit(1)
})
