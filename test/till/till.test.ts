import { tellRun } from '../random-runs'
import { playDay } from './play'

test.each([{ seed: 9 }, { seed: 13 }])(
  'after a random day the money taken is the money booked, seed $seed',
  async ({ seed }) => {
    const day = await playDay(seed)
    if (day.wrongs.length > 0) throw new Error(tellRun(day))
  },
)
