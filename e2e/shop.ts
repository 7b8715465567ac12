import { randomUUID } from 'node:crypto'

import type { Locator, Page } from '@playwright/test'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import WebSocket from 'ws'

import { serviceRoleKey } from '../local-backend/tokens'
import { tap } from './hands'

export interface Owner {
  email: string
  password: string
}

export interface Shop extends Owner {
  /** The owner at another device. */
  office: SupabaseClient
}

interface Furnishing {
  businessType?: string
  /** Without any, the register makes the first one. */
  locations?: string[]
  /** Prices by name; all are sold at the first location. */
  items?: Record<string, number>
  /** PINs by name. */
  cashiers?: Record<string, string>
}

export const OWNER_PIN = '4444'

interface Settings {
  supabaseUrl: string
  supabaseAnonKey: string
}

const readSettings = (page: Page) =>
  page.evaluate(() => (globalThis as unknown as { REGISTER_SETTINGS: Settings }).REGISTER_SETTINGS)

/** Another device on the register's backend, or a server with a key of its own. */
export async function connect(page: Page, key?: string): Promise<SupabaseClient> {
  const { supabaseUrl, supabaseAnonKey } = await readSettings(page)
  return createClient(supabaseUrl, key ?? supabaseAnonKey, {
    auth: { persistSession: false, autoRefreshToken: false },
    realtime: { transport: WebSocket as never },
  })
}

/** The newest first. */
export async function listMails(page: Page, to: string): Promise<{ code: string; link: string }[]> {
  const { supabaseUrl } = await readSettings(page)
  return (await page.request.get(`${supabaseUrl}/mail?to=${to}`)).json()
}

/** No screen does this: only the backend's operator may. */
export async function enterGatewaySettings(page: Page, row: object): Promise<void> {
  const { supabaseUrl } = await readSettings(page)
  await page.request.post(`${supabaseUrl}/rest/v1/payment_provider_settings`, {
    headers: { apikey: serviceRoleKey, authorization: `Bearer ${serviceRoleKey}` },
    data: row,
    failOnStatusCode: true,
  })
}

/** An account with a confirmed address, signed in at another device. */
async function signUp(page: Page): Promise<Shop & { ownerId: string }> {
  const office = await connect(page)
  const owner = { email: `${randomUUID()}@example.com`, password: 'correct horse' }
  const { error } = await office.auth.signUp(owner)
  if (error) throw error
  const [mail] = await listMails(page, owner.email)
  const verified = await office.auth.verifyOtp({ email: owner.email, token: mail!.code, type: 'email' })
  if (verified.error) throw verified.error
  return { ...owner, office, ownerId: verified.data.user!.id }
}

async function offer(office: SupabaseClient, location_id: string, prices: Record<string, number>) {
  const wares = Object.entries(prices).map(([name, price]) => {
    const shared = { price, location_id, track_stock: false }
    const item = { id: randomUUID(), name, ...shared }
    return { item, variation: { item_id: item.id, is_default: true, ...shared } }
  })
  await office
    .from('pos_items')
    .insert(wares.map(({ item }) => item))
    .throwOnError()
  await office
    .from('pos_variations')
    .insert(wares.map(({ variation }) => variation))
    .throwOnError()
}

async function hire(office: SupabaseClient, owner_user_id: string, cashiers: Record<string, string>) {
  await office.rpc('ensure_owner_team_member', { owner_user_id, requested_pin: OWNER_PIN }).throwOnError()
  const roles = await office.from('job_roles').select('id').eq('name', 'Cashier').single().throwOnError()
  const members = Object.entries(cashiers).map(([preferred_name, pin_code]) => ({
    preferred_name,
    pin_code,
    job_role_id: roles.data.id,
  }))
  await office.from('team_members').insert(members).throwOnError()
}

/** A new business with a complete profile and what is asked for. The page must show the register. */
export async function openShop(
  page: Page,
  name: string,
  { businessType = 'Retail', locations = [], items, cashiers }: Furnishing = {},
): Promise<Shop> {
  const { ownerId, ...shop } = await signUp(page)
  const { office } = shop
  const profile = {
    username: 'Asha',
    mobile_number: '+255754210336',
    business_name: name,
    business_type: businessType,
    location_type: 'Online',
    country_id: 'TZ',
  }
  await office.from('profiles').update(profile).eq('id', ownerId).throwOnError()
  if (items && locations.length === 0) locations = [name]
  const places = locations.map((place, index) => ({
    id: randomUUID(),
    name: place,
    is_default: index === 0,
  }))
  if (places.length > 0) await office.from('pos_locations').insert(places).throwOnError()
  if (items) await offer(office, places[0]!.id, items)
  if (cashiers) await hire(office, ownerId, cashiers)
  return shop
}

/** Where the item is offered for sale. */
export const itemButton = (page: Page, name: string): Locator =>
  page.getByRole('button', { name: new RegExp(`^${name}, `) })

/** From the first screen of a signed-out register. */
export async function signIn(page: Page, { email, password }: Owner): Promise<void> {
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await tap(button('Sign in'))
  await page.getByRole('textbox', { name: 'Email' }).fill(email)
  await tap(button('Next'))
  await page.getByRole('textbox', { name: 'Password' }).fill(password)
  await tap(button('Sign in'))
}

export async function signOut(page: Page): Promise<void> {
  await tap(page.getByRole('tab', { name: 'More' }))
  await tap(page.getByRole('button', { name: /^Sign out/i }))
}
