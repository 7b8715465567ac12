import { defineConfig } from '@playwright/test'

import { anonKey } from './local-backend/tokens'

const WEB_PORT = Number(process.env.E2E_PORT ?? 8091)
const BACKEND_PORT = Number(process.env.E2E_BACKEND_PORT ?? 54391)
const backendUrl = `http://127.0.0.1:${BACKEND_PORT}`
const settings = JSON.stringify({ supabaseUrl: backendUrl, supabaseAnonKey: anonKey })

const sizes = {
  phone: { viewport: { width: 390, height: 844 }, hasTouch: true },
  tablet: { viewport: { width: 1180, height: 820 }, hasTouch: true },
}

/** Each of these long tests runs at one screen size only. */
const notAt: Record<string, string> = { phone: 'restaurant-day.spec.ts', tablet: 'shop-day.spec.ts' }

export default defineConfig({
  testDir: 'e2e',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  workers: 4,
  // This limit only ends tests that hang.
  timeout: 600_000,
  expect: { timeout: 60_000 },
  use: {
    actionTimeout: 60_000,
    baseURL: `http://localhost:${WEB_PORT}`,
    // With a service worker, `context.route` would miss requests, and every test would load the whole build.
    serviceWorkers: 'block',
    trace: 'retain-on-failure',
    launchOptions: { executablePath: process.env.CHROMIUM_PATH },
  },
  projects: Object.entries(sizes).map(([name, use]) => ({ name, use, testIgnore: notAt[name] })),
  webServer: [
    { command: `npx tsx local-backend/main.ts --memory --port ${BACKEND_PORT}`, url: `${backendUrl}/health` },
    { command: `node scripts/web.mjs --port ${WEB_PORT} --settings '${settings}'`, port: WEB_PORT },
  ],
})
