import type { FunctionEnvironment } from './environment.ts'

/** Removes zero characters and halves of emoji, for which the database refuses the whole body. */
const toStorableJson = (body: object) =>
  JSON.stringify(body).replace(/\\(?:(u0000|ud[89a-f]..)|.)/g, (sign, unstorable) => (unstorable ? '' : sign))

/** Calls the project's REST interface with a key or a session's token. Returns the rows. */
export async function callRest<T>(
  { supabaseUrl, anonKey, serviceRoleKey }: FunctionEnvironment,
  token: string,
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE',
  path: string,
  body?: object,
): Promise<T> {
  const response = await fetch(`${supabaseUrl}/rest/v1/${path}`, {
    method,
    headers: {
      apikey: token === serviceRoleKey ? serviceRoleKey : anonKey,
      // A named key is not a token.
      ...(!token.startsWith('sb_') && { authorization: `Bearer ${token}` }),
      'content-type': 'application/json',
      prefer: 'return=representation',
    },
    body: body && toStorableJson(body),
  })
  if (!response.ok) throw new Error(`${method} ${path.split('?')[0]} answered ${response.status}`)
  return (await response.json()) as T
}
