import '../../bench/node-variants'

import { playEvening } from './play'

// Plays the evenings that it is sent, one after the other, on the backend that it was started with.

console.log = () => undefined
process.once('disconnect', () => process.exit())
process.on('message', ({ seed }: { seed: number }) => {
  playEvening(seed).then(
    (evening) => process.send!(evening),
    (error: Error) => process.send!({ seed, story: [], wrongs: [`NOT PLAYED: ${error.stack}`] }),
  )
})
