/* global BUILD */
// Keeps one build on the device, so that the register starts and reaches every screen without a network.
// `addServiceWorker` of web.mjs puts `BUILD` above these lines.

const CACHE = `register-${BUILD.version}`
const PAGE = '/'
/** A network that swallows requests must not hold up a start. */
const PATIENCE_MS = 3000

/** All files or none: until then the build before it stays. */
async function keepBuild() {
  const cache = await caches.open(CACHE)
  // Past the browser's own cache, which fails a big file that the page is fetching at the same moment.
  await cache.addAll([PAGE, ...BUILD.files].map((name) => new Request(name, { cache: 'no-store' })))
  await self.skipWaiting()
}

async function takeOver() {
  const older = (await caches.keys()).filter((name) => name.startsWith('register-') && name !== CACHE)
  await Promise.all(older.map((name) => caches.delete(name)))
  await self.clients.claim()
}

/**
 * The server's page comes first: it names the newest build and carries the settings. A kept one has its headers
 * with it, without which SQLite gets no shared memory.
 */
async function findPage() {
  const cache = await caches.open(CACHE)
  const fresh = await fetch(PAGE, { signal: AbortSignal.timeout(PATIENCE_MS) }).catch(() => null)
  const text =
    fresh?.ok &&
    (await fresh
      .clone()
      .text()
      .catch(() => null))
  if (!text) return (await cache.match(PAGE)) ?? fetch(PAGE)

  // The page of a newer build is kept by that build's worker, together with its scripts.
  const scripts = [...text.matchAll(/<script src="([^"]+)"/g)]
  if (scripts.every(([, name]) => BUILD.files.includes(name)))
    await cache.put(PAGE, fresh.clone()).catch(console.warn)
  return fresh
}

async function findFile(request) {
  return (await caches.match(request, { cacheName: CACHE, ignoreSearch: true })) ?? fetch(request)
}

self.addEventListener('install', (event) => event.waitUntil(keepBuild()))
self.addEventListener('activate', (event) => event.waitUntil(takeOver()))
self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (origin !== self.location.origin || request.method !== 'GET') return
  if (BUILD.files.includes(pathname)) event.respondWith(findFile(request))
  else if (request.mode === 'navigate') event.respondWith(findPage())
})
