import '../../bench/node-variants'

import { playDay } from './play'

// Plays the days that it is sent, one after the other, on the backend that it was started with.

console.log = () => undefined
process.once('disconnect', () => process.exit())
process.on('message', ({ seed }: { seed: number }) => {
  playDay(seed).then(
    (day) => process.send!(day),
    (error: Error) =>
      process.send!({ seed, story: [error.message], wrongs: [`NOT PLAYED: ${String(error.cause)}`] }),
  )
})
