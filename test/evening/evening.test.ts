/*
 * Plays three fixed seeds and one calm evening, and fails when `wrongs` is not empty; a seeded
 * failure throws what `tellRun` makes of the evening.
 */
import { tellRun } from '../random-runs'
import { playEvening } from './play'

// `npm run evening` plays others.
test.each([{ seed: 9 }, { seed: 107 }, { seed: 154 }])(
  'after a random evening every unit and payment is where it belongs, seed $seed',
  async ({ seed }) => {
    const evening = await playEvening(seed)
    if (evening.wrongs.length > 0) throw new Error(tellRun(evening))
  },
)

test('an evening on which nothing goes wrong ends well', async () => {
  expect(await playEvening(1, { isCalm: true })).toMatchObject({ wrongs: [] })
})
