import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readdirSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { chromium, expect, test, type Page } from '@playwright/test'

test.use({ serviceWorkers: 'allow' })

/** Serves a build whose one script shows its name and the backend that it was told of. */
async function serve(name: string, supabaseUrl: string, port = 0) {
  const folder = test.info().outputPath(`${name}-${supabaseUrl}`)
  mkdirSync(join(folder, '_expo'), { recursive: true })
  writeFileSync(join(folder, 'index.html'), `<head></head><body><script src="/_expo/${name}.js"></script>`)
  writeFileSync(
    join(folder, `_expo/${name}.js`),
    `document.title = '${name} ' + REGISTER_SETTINGS.supabaseUrl`,
  )
  const program = `
    import { addServiceWorker, serveWeb } from './web.mjs'
    const options = ${JSON.stringify({ folder, port, settings: { supabaseUrl } })}
    await addServiceWorker(options.folder)
    console.log(String((await serveWeb(options)).address().port))
    process.stdin.on('end', process.exit).resume()`
  const server = spawn(process.execPath, ['--input-type=module', '-e', program], {
    cwd: join(__dirname, '../scripts'),
  })
  const stop = () => (server.kill(), once(server, 'exit'))
  return { port: Number(String(await once(server.stdout, 'data'))), stop }
}

/** The scripts that are stored on the device, once no service worker is being installed. */
const listScripts = (page: Page) =>
  page.evaluate(async () => {
    const { installing, waiting } = await navigator.serviceWorker.ready
    const requests = await Promise.all(
      (await caches.keys()).map(async (name) => (await caches.open(name)).keys()),
    )
    return installing || waiting ? [] : requests.flat().flatMap(({ url }) => /\w+\.js$/.exec(url) ?? [])
  })

test('new settings and a new build replace what is stored at the next start', async ({ page }) => {
  let port = 0
  for (const [build, backend] of [
    ['first', 'here'],
    ['first', 'there'],
    ['second', 'there'],
  ] as const) {
    const server = await serve(build, backend, port)
    port = server.port
    await page.goto(`http://127.0.0.1:${port}/`)
    await expect(page).toHaveTitle(`${build} ${backend}`)
    await expect.poll(() => listScripts(page)).toEqual([`${build}.js`])

    await server.stop()
    await page.goto(`http://127.0.0.1:${port}/menu`)
    await expect(page).toHaveTitle(`${build} ${backend}`)
    expect(await page.evaluate(() => crossOriginIsolated)).toBe(true)
  }
})

test('an open page keeps the files of its build until it is gone', async ({ page }) => {
  const first = await serve('first', 'here')
  await page.goto(`http://127.0.0.1:${first.port}/`)
  await expect.poll(() => listScripts(page)).toEqual(['first.js'])
  await first.stop()
  const second = await serve('second', 'here', first.port)
  await page.evaluate(async () => void (await (await navigator.serviceWorker.ready).update()))
  await expect.poll(() => listScripts(page)).toContain('second.js')
  const isThere = () => page.evaluate(async () => (await fetch('/_expo/first.js', { cache: 'no-store' })).ok)
  expect(await isThere()).toBe(true)

  await page.reload()
  await expect(page).toHaveTitle('second here')
  await expect.poll(() => listScripts(page)).toEqual(['second.js'])
  expect(await isThere()).toBe(false)
  await second.stop()
})

test('a stored build that a power cut has damaged is whole again after a start with a network', async () => {
  const profile = test.info().outputPath('profile')
  const server = await serve('first', 'here')
  async function start() {
    const browser = await chromium.launchPersistentContext(profile)
    const page = browser.pages()[0]!
    await page.goto(`http://127.0.0.1:${server.port}/`)
    await expect(page).toHaveTitle('first here')
    await expect(async () => expect(await listScripts(page)).toEqual(['first.js'])).toPass()
    return { browser, page }
  }
  await (await start()).browser.close()
  // The files are there, but what was in them is not.
  const files = readdirSync(profile, { recursive: true }).map(String)
  for (const name of files.filter((file) => /CacheStorage.*index$/.test(file)))
    truncateSync(join(profile, name))

  const { browser, page } = await start()
  await server.stop()
  await page.goto(`http://127.0.0.1:${server.port}/menu`)
  await expect(page).toHaveTitle('first here')
  await browser.close()
})

test('a start that brings nothing new leaves the stored page alone: a power cut takes what was just written', async ({
  page,
}) => {
  const server = await serve('first', 'here')
  await page.goto(`http://127.0.0.1:${server.port}/`)
  await expect.poll(() => listScripts(page)).toEqual(['first.js'])
  await page.evaluate(async () => {
    const cache = await caches.open((await caches.keys())[0]!)
    const text = await (await cache.match('/'))!.text()
    await cache.put('/', new Response(text, { headers: { written: 'once' } }))
  })
  await page.reload()
  await expect(page).toHaveTitle('first here')
  expect(await page.evaluate(async () => (await caches.match('/'))!.headers.get('written'))).toBe('once')
  await server.stop()
})
