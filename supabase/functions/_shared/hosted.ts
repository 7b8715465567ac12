import type { FunctionEnvironment } from './environment.ts'

function setting(name: string): string {
  const value = Deno.env.get(name)
  if (!value) throw new Error(`The setting ${name} is missing`)
  return value
}

/** New projects list their keys as JSON, by name. Older ones have one of each kind. */
function key(list: string, single: string): string {
  const keys = JSON.parse(Deno.env.get(list) || '{}') as { default?: string }
  return keys.default || setting(single)
}

export const hostedEnvironment = (): FunctionEnvironment => ({
  supabaseUrl: setting('SUPABASE_URL'),
  anonKey: key('SUPABASE_PUBLISHABLE_KEYS', 'SUPABASE_ANON_KEY'),
  serviceRoleKey: key('SUPABASE_SECRET_KEYS', 'SUPABASE_SERVICE_ROLE_KEY'),
  async sendMail(mail) {
    const response = await fetch(setting('MAIL_SERVICE_URL'), {
      method: 'POST',
      headers: {
        authorization: `Bearer ${setting('MAIL_SERVICE_KEY')}`,
        'content-type': 'application/json',
      },
      body: JSON.stringify({ from: setting('MAIL_FROM'), ...mail }),
    })
    if (!response.ok) throw new Error(`The mail service answered ${response.status}`)
  },
})
