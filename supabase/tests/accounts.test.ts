/*
 * Tests the database's rules for profiles, usernames, member PINs and push tokens through the
 * clients of newly signed up owners. Each test signs up its own accounts, so the tests do not
 * depend on each other's rows. Refusals are recognised by their database codes: 23505 for a
 * duplicate, 23514 for a failed check.
 */
import { randomUUID } from 'node:crypto'

import { signUpOwner } from '@test/backend'

test('a new account has an empty profile, to be filled by partial writes', async () => {
  const { client, userId } = await signUpOwner()
  const profile = () => client.from('profiles').select('id, username, country_id').single()
  expect((await profile()).data).toEqual({ id: userId, username: null, country_id: null })
  await client.from('profiles').upsert({ id: userId, country_id: 'TZ' }).throwOnError()
  // This write names no country, and TZ must survive it.
  await client.from('profiles').upsert({ id: userId, username: 'Ada' }).throwOnError()
  expect((await profile()).data).toEqual({ id: userId, username: 'Ada', country_id: 'TZ' })
})

test('a username is unique once it is changed; the first one is a person and may repeat', async () => {
  const accounts = await Promise.all([signUpOwner(), signUpOwner()])
  const [first, second] = accounts.map(({ client, userId }) => async (username: string) => {
    const { error } = await client.from('profiles').update({ username }).eq('id', userId)
    return error && [error.code, error.message]
  })
  const [name, taken] = [randomUUID(), randomUUID()]
  expect(await first!(name)).toBeNull()
  // Both accounts hold the same name now, which is accepted because neither had one before.
  expect(await second!(name)).toBeNull()
  expect(await first!(taken)).toBeNull()
  // This account already has a name, so this is a change and the duplicate is refused.
  expect(await second!(taken)).toEqual(['23505', 'Username already exists. Please choose another.'])
  expect(await second!(name)).toBeNull()
})

test('a PIN belongs to one member of an account, inactive ones included', async () => {
  const [shop, other] = await Promise.all([signUpOwner(), signUpOwner()])
  const hire = async ({ client }: typeof shop, pin_code: string, more = {}) => {
    const { error } = await client.from('team_members').insert({ preferred_name: 'Ada', pin_code, ...more })
    return error?.code
  }
  // The inactive member keeps 0007 occupied in this shop, but not in the other one.
  expect(await hire(shop, '0007', { is_active: false })).toBeUndefined()
  expect(await hire(shop, '0007')).toBe('23505')
  expect(await hire(other, '0007')).toBeUndefined()
  for (const pin of ['7', '00070', '12a4', '']) expect(await hire(shop, pin)).toBe('23514')

  const owner = { user_id: shop.userId }
  expect(await hire(shop, '0001', owner)).toBeUndefined()
  // The PIN is new, so the refusal comes from the owner being on the team already.
  expect(await hire(shop, '0002', owner)).toBe('23505')
})

test('a push token moves to the account that registers it last', async () => {
  const [before, after] = await Promise.all([signUpOwner(), signUpOwner()])
  const token = randomUUID()
  const register = ({ client }: typeof before) =>
    client.from('pos_push_tokens').upsert({ token, platform: 'android' }).throwOnError()
  await register(before)
  // Registering again from the same account must not fail either.
  await register(before)
  await register(after)
  const tokens = ({ client }: typeof before) => client.from('pos_push_tokens').select('token')
  expect((await tokens(before)).data).toEqual([])
  expect((await tokens(after)).data).toEqual([{ token }])
})
