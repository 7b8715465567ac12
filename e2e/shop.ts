import { randomUUID } from 'node:crypto'

import type { Page } from '@playwright/test'

export interface Owner {
  email: string
  password: string
}

/** A new business with a complete profile and nothing else. The page must show the register. */
export async function openShop(page: Page, name: string): Promise<Owner> {
  const { supabaseUrl, supabaseAnonKey: apikey } = await page.evaluate(
    () =>
      (globalThis as unknown as { REGISTER_SETTINGS: { supabaseUrl: string; supabaseAnonKey: string } })
        .REGISTER_SETTINGS,
  )
  const owner = { email: `${randomUUID()}@example.com`, password: 'correct horse' }
  const post = (path: string, data: object) =>
    page.request.post(`${supabaseUrl}/auth/v1/${path}`, { headers: { apikey }, data, failOnStatusCode: true })

  await post('signup', owner)
  const mails = await page.request.get(`${supabaseUrl}/mail?to=${owner.email}`)
  const [{ code }] = await mails.json()
  const verified = await post('verify', { email: owner.email, token: code, type: 'email' })
  const { access_token: token, user } = await verified.json()
  await page.request.patch(`${supabaseUrl}/rest/v1/profiles?id=eq.${user.id}`, {
    headers: { apikey, authorization: `Bearer ${token}` },
    data: {
      username: 'Asha',
      mobile_number: '+255754210336',
      business_name: name,
      business_type: 'Retail',
      location_type: 'Online',
      country_id: 'TZ',
    },
    failOnStatusCode: true,
  })
  return owner
}

/** From the first screen of a signed-out register. */
export async function signIn(page: Page, { email, password }: Owner): Promise<void> {
  await page.getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('textbox', { name: 'Email' }).fill(email)
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Password' }).fill(password)
  await page.keyboard.press('Enter')
}
