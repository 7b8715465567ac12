import { createSafeRealtimeChannelName } from './realtime-channels'

test('every call gives a name of its own', () => {
  const names = Array.from({ length: 100 }, () => createSafeRealtimeChannelName('  user notifications  x '))
  expect(new Set(names).size).toBe(100)
  for (const name of names) expect(name).toMatch(/^user-notifications-x-\d{13}-[0-9a-z]{1,8}$/)
})
