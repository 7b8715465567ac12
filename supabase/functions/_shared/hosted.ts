import type { FunctionEnvironment } from './environment.ts'

function setting(name: string): string {
  const value = Deno.env.get(name)
  if (!value) throw new Error(`The setting ${name} is missing`)
  return value
}

export const hostedEnvironment = (): FunctionEnvironment => ({
  supabaseUrl: setting('SUPABASE_URL'),
  anonKey: setting('SUPABASE_ANON_KEY'),
  serviceRoleKey: setting('SUPABASE_SERVICE_ROLE_KEY'),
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
