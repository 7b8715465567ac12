import type { Location } from '@/types/location'

import { placeNameOf } from './location-names'

const place = (id: string, over: Partial<Location> = {}) => ({ id, name: 'Olive', ...over }) as Location

test.each([
  { why: 'a name of its own', others: [{ name: 'Harbour' }], nickname: 'Quay', shown: 'Olive' },
  {
    why: 'the nickname, also when the other has none',
    others: [{ name: 'olive ' }],
    nickname: 'Quay',
    shown: 'Quay · Olive',
  },
  { why: 'else the address', others: [{}], nickname: null, shown: '1 Dock Road, Tanga · Olive' },
  {
    why: 'the address where nicknames are equal too',
    others: [{ nickname: 'Quay' }],
    nickname: 'Quay',
    shown: '1 Dock Road, Tanga · Olive',
  },
])('a location is told apart by $why', ({ others, nickname, shown }) => {
  const own = place('own', { nickname, address_line_1: '1 Dock Road', city: 'Tanga' })
  const all = [own, ...others.map((other, index) => place(String(index), other))]
  expect(placeNameOf(own, all)).toBe(shown)
})
