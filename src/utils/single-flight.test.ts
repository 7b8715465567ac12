import { createSingleFlight } from './single-flight'

test('callers of one key share a run; another key and a later call get their own', async () => {
  const flight = createSingleFlight<number>()
  let runs = 0
  const work = async () => ++runs

  const calls = [flight.run(work, 'a'), flight.run(work, 'a'), flight.run(work, 'b')]
  expect(flight.find('a')).toBe(calls[0])
  expect(await Promise.all(calls)).toEqual([1, 1, 2])
  expect(flight.find('a')).toBeUndefined()
  expect(await flight.run(work, 'a')).toBe(3)
})

test('a failure reaches all who shared the run, and is forgotten', async () => {
  const flight = createSingleFlight<string>()
  const calls = [flight.run(() => Promise.reject(new Error('Lost'))), flight.run(async () => 'shared')]
  for (const call of calls) await expect(call).rejects.toThrow('Lost')
  expect(await flight.run(async () => 'again')).toBe('again')
})
