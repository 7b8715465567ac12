import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { supabase } from '@/services/platform/supabase'
import type { LocationChanges } from '@/types/location'

import { updateLocation } from './changes'
import { LocationService } from './index'

let userId: string

beforeEach(async () => {
  jest.spyOn(console, 'log').mockImplementation()
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
})
afterEach(async () => {
  jest.restoreAllMocks()
  await supabase.auth.signOut({ scope: 'local' })
})

const names = async () => (await LocationService.getLocations(userId)).map(({ name }) => name)
const defaults = async () =>
  (await LocationService.getLocations(userId))
    .filter((location) => location.is_default)
    .map(({ name }) => name)

test('the default location comes first, then the oldest; a new default takes the mark over', async () => {
  expect(await names()).toEqual([])
  const harbour = await LocationService.createLocation({ name: 'Harbour', is_default: true }, userId)
  await LocationService.createLocation({ name: 'Market' }, userId)
  expect(await names()).toEqual(['Harbour', 'Market'])
  const station = await LocationService.createLocation({ name: 'Station', is_default: true }, userId)
  expect(await names()).toEqual(['Station', 'Harbour', 'Market'])
  expect(await defaults()).toEqual(['Station'])

  const change = (changed: LocationChanges) => updateLocation(harbour.id, { loaded: {}, changed }, userId)
  await change({ is_default: true, nickname: 'Quay' })
  expect(await defaults()).toEqual(['Harbour'])
  await change({ city: 'Tanga' })
  await LocationService.setDefaultLocation(station.id, userId)
  expect(await defaults()).toEqual(['Station'])
  expect(await LocationService.getLocationById(harbour.id)).toMatchObject({ nickname: 'Quay', city: 'Tanga' })
})

test('a location says whose days its reports count, also one from before that', async () => {
  const { id, report_timezone } = await LocationService.createLocation({ name: 'Harbour' }, userId)
  const own = Intl.DateTimeFormat().resolvedOptions().timeZone
  expect(report_timezone).toBe(own)
  const store = (zone: string | null) =>
    supabase.from('pos_locations').update({ report_timezone: zone }).eq('id', id).throwOnError()
  const save = (city: string) => updateLocation(id, { loaded: {}, changed: { city } }, userId)
  await store(null)
  expect(await save('Tanga')).toMatchObject({ city: 'Tanga', report_timezone: own })
  await store('Asia/Tokyo')
  expect(await save('Moshi')).toMatchObject({ city: 'Moshi', report_timezone: 'Asia/Tokyo' })
})

test('a nickname is free when no other active location has exactly it', async () => {
  const { id } = await LocationService.createLocation({ name: 'Harbour', nickname: 'Quay' }, userId)
  const isFree = (nickname: string, edited?: string) =>
    LocationService.isNicknameUnique(nickname, userId, edited)
  expect(await Promise.all([isFree('Quay'), isFree('quay'), isFree('Quay', id)])).toEqual([false, true, true])
  await LocationService.deleteLocation(id)
  expect(await isFree('Quay')).toBe(true)
  expect(await names()).toEqual([])
  expect(await LocationService.getLocationById(id)).toMatchObject({ is_active: false })
})

test('the first location is made from the business profile, once however many ask', async () => {
  const closed = await LocationService.createLocation({ name: 'Closed', is_default: true }, userId)
  await LocationService.deleteLocation(closed.id)
  const profile = {
    id: userId,
    business_name: 'Mama Asha',
    location_type: 'Mobile location',
    city: 'Moshi',
    mobile_number: '+255700000001',
  }
  const { error } = await supabase.from('profiles').upsert(profile)
  expect(error).toBeNull()
  const ask = () => LocationService.getOrCreateDefaultLocation(userId)
  const [first, second] = await Promise.all([ask(), ask()])
  expect(first).toMatchObject({
    name: 'Mama Asha',
    business_name: 'Mama Asha',
    nickname: 'Main',
    description: 'Primary mobile location',
    city: 'Moshi',
    postal_code: '',
    phone: '+255700000001',
    is_default: true,
  })
  expect([second.id, (await ask()).id]).toEqual([first.id, first.id])
  expect(await names()).toEqual(['Mama Asha'])
})

test('a failure is logged and thrown, and the next call tries again', async () => {
  const error = jest.spyOn(console, 'error').mockImplementation()
  const ask = () => LocationService.getOrCreateDefaultLocation('no-user')
  await expect(ask()).rejects.toMatchObject({ code: '22P02' })
  await expect(ask()).rejects.toMatchObject({ code: '22P02' })
  expect(error.mock.calls.map(([text]) => text)).toEqual([
    'Error fetching default location:',
    'Failed to get or create default location:',
    'Error fetching default location:',
    'Failed to get or create default location:',
  ])
})
