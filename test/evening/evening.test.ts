import { tellRun } from '../random-runs'
import { playEvening } from './play'

test.each([{ seed: 1 }, { seed: 2 }, { seed: 3 }])(
  'after a random evening every unit and payment is where it belongs, seed $seed',
  async ({ seed }) => {
    const evening = await playEvening(seed)
    if (evening.wrongs.length > 0) throw new Error(tellRun(evening))
  },
)

test('an evening on which nothing goes wrong ends well', async () => {
  expect(await playEvening(1, { isCalm: true })).toMatchObject({ wrongs: [] })
})
