/*
 * Plays two fixed seeds and fails with the told run if a month has wrongs.
 */
import { tellRun } from '../random-runs'
import { playMonth } from './play'

test.each([{ seed: 1 }, { seed: 2 }])(
  'the reports of a random month are the sums of its sales, seed $seed',
  async ({ seed }) => {
    const month = await playMonth(seed)
    if (month.wrongs.length > 0) throw new Error(tellRun(month))
  },
)
