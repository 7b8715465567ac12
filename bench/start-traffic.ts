/*
 * Counts what a real browser exchanges with the backend when the register starts, first by signing
 * in and then by reloading. The web build is made and served once; each catalog size then gets its
 * own page and its own shop. The counter is attached to the page after the shop is stocked, and
 * the measuring closure resets it, starts the register, waits for the search box and then for
 * silence. The reload has to follow the sign-in, because it measures a start with the catalog
 * already fetched.
 */
import './node-variants'

import type { AddressInfo } from 'node:net'

import { chromium, type Page } from '@playwright/test'

import { pause } from '@/utils/time'

import { openShop, signIn } from '../e2e/shop'
import { backend } from '../test/backend'
import { stockShop } from './stock-shop'

// The whole register in a browser: every screen and feed that a start opens is counted, also those that come later.
// Counts addresses, bodies and the feeds' messages, both ways and uncompressed, but no headers.

const QUIET_MS = 6000

function countTraffic(page: Page) {
  const traffic = { requests: 0, bytes: 0, messages: 0, running: 0 }
  // Files of the web build come from the local server, not the backend, and are left out by their
  // address.
  const isCounted = (url: string) => url.startsWith(backend.url)
  page.on('request', (request) => {
    if (isCounted(request.url())) traffic.running++
  })
  page.on('requestfailed', (request) => {
    if (isCounted(request.url())) traffic.running--
  })
  // The running count falls after the body has been read, not when the request finishes, so
  // silence is not declared while bytes are still to be added. A missing body counts as zero.
  page.on('requestfinished', async (request) => {
    if (!isCounted(request.url())) return
    const answer = await (await request.response())?.body()
    traffic.requests++
    traffic.bytes += Buffer.byteLength(request.url() + (request.postData() ?? '')) + (answer?.byteLength ?? 0)
    traffic.running--
  })
  page.on('websocket', (socket) => {
    for (const event of ['framesent', 'framereceived'] as const)
      socket.on(event as 'framesent', ({ payload }) => {
        traffic.messages++
        traffic.bytes += Buffer.byteLength(payload)
      })
  })
  return traffic
}

async function main() {
  const { installBrowser } = await import('../scripts/install.mjs')
  const { buildWeb, serveWeb } = await import('../scripts/web.mjs')
  const executablePath = installBrowser()
  await buildWeb()
  const settings = { supabaseUrl: backend.url, supabaseAnonKey: backend.anonKey }
  // Port 0 lets the system choose a free port, which is read back from the server below.
  const server = await serveWeb({ port: 0, settings })
  const { port } = server.address() as AddressInfo
  const browser = await chromium.launch({ executablePath })

  for (const itemCount of [100, 10_000]) {
    // A page opened straight from the browser has a context of its own, so the second size finds
    // no storage left by the first. The reload stays in this context and keeps what the first
    // start stored.
    const page = await browser.newPage({ baseURL: `http://localhost:${port}` })
    await page.goto('/')
    const shop = await openShop(page, 'Harbour Store', { locations: ['Harbour Store'] })
    const { data: place } = await shop.office.from('pos_locations').select().single().throwOnError()
    await stockShop(shop.office, { userId: place.user_id, locationId: place.id }, itemCount)
    const traffic = countTraffic(page)

    const measure = async (name: string, aim: string, start: () => Promise<unknown>) => {
      Object.assign(traffic, { requests: 0, bytes: 0, messages: 0 })
      await start()
      await page.getByRole('textbox', { name: 'Search items' }).waitFor({ timeout: 120_000 })
      // At least one pause passes, for the count starts at -1. After that, six seconds without a
      // new byte or a running request end the measure, which leaves time for feeds that open late.
      for (let before = -1; traffic.running > 0 || traffic.bytes !== before; await pause(QUIET_MS))
        before = traffic.bytes
      const cost = `${traffic.requests} requests, ${traffic.messages} messages, ${(traffic.bytes / 1000).toFixed(1)} KB`
      console.log(`${name}, ${itemCount.toLocaleString('en')} items: ${cost} (aim: ${aim})`)
    }
    await measure('The first start', 'the catalog once', () => signIn(page, shop))
    await measure('A start without changes', 'under 20 KB', () => page.reload())
    await page.close()
  }
  process.exit(0)
}

void main()
