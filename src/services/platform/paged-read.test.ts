import '@test/register-settings'

import { signUpOwner } from '@test/backend'

import { readAllPages } from './paged-read'

test('a list longer than one answer arrives whole, also when all its rows have one name', async () => {
  const { client } = await signUpOwner()
  const rows = Array.from({ length: 2001 }, () => ({ name: 'Bread' }))
  expect((await client.from('pos_departments').insert(rows)).error).toBeNull()

  const { data } = await readAllPages(() => client.from('pos_departments').select('id').order('name'))
  expect(new Set(data?.map(({ id }) => id)).size).toBe(2001)
})

test('a refusal comes back as the backend words it', async () => {
  const { client } = await signUpOwner()
  const { data, error } = await readAllPages(() => client.from('pos_departments').select('no_such_column'))
  expect({ data, code: error?.code }).toEqual({ data: null, code: '42703' })
})
