/*
 * Checks how an address that leads back into the app is read, and how it becomes a session. The
 * two tables work on the text of the address alone. The last two tests go to a backend, one with
 * the link from a real reset mail, the other with a code that the backend does not know.
 */
import '@test/register-settings'

import { randomUUID } from 'node:crypto'

import { backend, signUpOwner } from '@test/backend'
import { supabase } from '@/services/platform/supabase'

import {
  AUTH_NEW_PASSWORD_CALLBACK_PATH,
  createAuthRedirectUrl,
  createSessionFromDeepLink,
  getAuthParamsFromUrl,
  hasSupabaseAuthParams,
} from './redirects'

const verify = 'zolva://callback/verify'

test.each([
  { why: 'query', url: '?code=1&type=signup', params: { code: '1', type: 'signup' }, isAuth: true },
  {
    why: 'fragment',
    url: '#access_token=a&refresh_token=r',
    params: { access_token: 'a', refresh_token: 'r' },
  },
  { why: 'both', url: '?type=signup#error=no', params: { type: 'signup', error: 'no' } },
  { why: 'a "?" inside the fragment', url: '#code=1?2', params: { code: '1?2' } },
  { why: 'an empty refusal', url: '?error=', params: { error: '' } },
  { why: 'half a pair', url: '#access_token=a', params: { access_token: 'a' }, isAuth: false },
  { why: 'only a type', url: '?type=signup', params: { type: 'signup' }, isAuth: false },
  { why: 'nothing', url: '', params: {}, isAuth: false },
])('parameters in the address: $why', ({ url, params, isAuth = true }) => {
  expect(Object.fromEntries(getAuthParamsFromUrl(verify + url))).toEqual(params)
  // A row that leaves out `isAuth` expects true. A refusal counts even when it is empty, but one
  // token without the other does not.
  expect(hasSupabaseAuthParams(verify + url)).toBe(isAuth)
})

// The description goes before the bare error, and its "+" signs read as blanks. An empty refusal
// or an empty token counts as missing, so those rows end in the general message.
test.each([
  ['#error=access_denied&error_description=The+link+has+expired', 'The link has expired'],
  ['?error=access_denied', 'access_denied'],
  ['?error=', 'The authentication callback did not include a session.'],
  ['#access_token=a&refresh_token=', 'The authentication callback did not include a session.'],
])('%s brings no session', async (url, message) => {
  await expect(createSessionFromDeepLink(verify + url)).rejects.toThrow(message)
})

test('a mailed link signs in once, on whatever ways it arrives', async () => {
  const { email, client } = await signUpOwner()
  const redirectTo = createAuthRedirectUrl(AUTH_NEW_PASSWORD_CALLBACK_PATH)
  await client.auth.resetPasswordForEmail(email, { redirectTo })
  const [mail] = (await (await fetch(`${backend.mailUrl}?to=${email}`)).json()) as { link: string }[]
  // The redirect is not followed, because it points to an app address that `fetch` cannot open;
  // only its target is wanted.
  const url = (await fetch(mail!.link, { redirect: 'manual' })).headers.get('location')!
  expect(url).toContain('callback/new-password')

  const { data, error } = await createSessionFromDeepLink(url)
  expect(error).toBeNull()
  expect(data.session?.user.email).toBe(email)
  // Renews the session, so that a second use of the link would show: the link's older tokens would
  // replace the renewed ones.
  await supabase.auth.refreshSession()
  const { data: renewed } = await supabase.auth.getSession()
  // The same link with its parameters in the query. The access token is the same, so the first
  // answer comes back and the renewed session stays.
  expect(await createSessionFromDeepLink(url.replace('#', '?'))).toEqual({ data, error })
  expect((await supabase.auth.getSession()).data).toEqual(renewed)
  await supabase.auth.signOut({ scope: 'local' })
})

test('a refused code is the answer, and is asked again the next time', async () => {
  const fetch = jest.spyOn(globalThis, 'fetch')
  // A random code is unknown to the backend and has no remembered answer either.
  const url = `${verify}?code=${randomUUID()}`
  const both = await Promise.all([createSessionFromDeepLink(url), createSessionFromDeepLink(url)])
  expect(both.map(({ error }) => error?.code)).toEqual(['flow_state_not_found', 'flow_state_not_found'])
  // The two calls made together share one request. The failure is then forgotten, so the third
  // call below sends its own.
  expect(fetch).toHaveBeenCalledTimes(1)
  await createSessionFromDeepLink(url)
  expect(fetch).toHaveBeenCalledTimes(2)
  fetch.mockRestore()
})
