import { hostedEnvironment } from './hosted'
import { callRest } from './project'

const old = { SUPABASE_ANON_KEY: 'ey-anon', SUPABASE_SERVICE_ROLE_KEY: 'ey-service' }
const named = {
  SUPABASE_PUBLISHABLE_KEYS: '{"default":"sb_publishable_1","web":"sb_publishable_2"}',
  SUPABASE_SECRET_KEYS: '{"default":"sb_secret_1"}',
}

afterEach(() => jest.restoreAllMocks())

test.each([
  { why: 'the old keys', settings: old, apikey: 'ey-service', authorization: 'Bearer ey-service' },
  { why: 'the named keys', settings: named, apikey: 'sb_secret_1', authorization: null },
  { why: 'both', settings: { ...old, ...named }, apikey: 'sb_secret_1', authorization: null },
])('a project that has $why', async ({ settings, apikey, authorization }) => {
  const values: Record<string, string> = { SUPABASE_URL: 'https://project.example', ...settings }
  Object.assign(globalThis, { Deno: { env: { get: (name: string) => values[name] } } })
  const ask = jest.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json([]))
  const env = hostedEnvironment()

  await callRest(env, env.serviceRoleKey, 'GET', 'payments')
  await callRest(env, 'ey-session', 'GET', 'payments')
  const [asOperator, asOwner] = ask.mock.calls.map(([, init]) => new Headers(init?.headers))
  expect([asOperator!.get('apikey'), asOperator!.get('authorization')]).toEqual([apikey, authorization])
  expect([asOwner!.get('apikey'), asOwner!.get('authorization')]).toEqual([env.anonKey, 'Bearer ey-session'])
})
