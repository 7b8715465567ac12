import { spawn } from 'node:child_process'
import { once } from 'node:events'
import path from 'node:path'
import { createInterface } from 'node:readline'

import { test as base } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'

import { connect, type Owner } from './shop'

export const DEMO_OWNER: Owner = { email: 'owner@demo.shop', password: 'demo1234' }
export const DEMO_CASHIER_PIN = '2222'

const BACKEND = ['local-backend/main.ts', '--memory', '--seed', '--port', '0', '--attached']

/** The demo shop has one owner, so each test gets a backend of its own. */
export const test = base.extend<{ openDemoShop: () => Promise<SupabaseClient> }>({
  /** Loads the register, signed out. Gives the owner at another device. */
  async openDemoShop({ page }, provide) {
    const backend = spawn(process.execPath, ['--import', 'tsx', ...BACKEND], {
      cwd: path.join(__dirname, '..'),
      stdio: ['pipe', 'pipe', 'inherit'],
    })
    await provide(async () => {
      const [line] = await once(createInterface({ input: backend.stdout }), 'line')
      const { url, anonKey } = JSON.parse(line)
      // Read-only, or the page would put the shared backend in its place.
      await page.addInitScript((value) => Object.defineProperty(globalThis, 'REGISTER_SETTINGS', { value }), {
        supabaseUrl: url,
        supabaseAnonKey: anonKey,
      })
      await page.goto('/')
      const office = await connect(page)
      const { error } = await office.auth.signInWithPassword(DEMO_OWNER)
      if (error) throw error
      return office
    })
    await page.close()
    backend.stdin.end()
  },
})
