/* global BUILD */
// Keeps one build on the device, so that the register starts and reaches every screen without a network.
// `addServiceWorker` of web.mjs puts `BUILD` above these lines.

const CACHE = `register-${BUILD.version}`
const PAGE = '/'
/** A network that swallows requests must not hold up a start. */
const PATIENCE_MS = 3000
/** A page that is left for the next one ends soon after that has come. */
const PAGE_END_MS = 20_000

/** All files or none: until then the build before it stays. */
async function keepBuild() {
  const cache = await caches.open(CACHE)
  // Past the browser's own cache, which fails a big file that the page is fetching at the same moment.
  await cache.addAll([PAGE, ...BUILD.files].map((name) => new Request(name, { cache: 'no-store' })))
  await self.skipWaiting()
}

/** An open page fetches the files of its own build when their screens are first opened, until it is gone. */
async function deleteOlderBuilds() {
  // The next worker's build is on its way in.
  if (self.registration.installing || self.registration.waiting) return
  const older = (await caches.keys()).filter((name) => name.startsWith('register-') && name !== CACHE)
  const deleteUnused = (name) =>
    navigator.locks.request(name, { signal: AbortSignal.timeout(PAGE_END_MS) }, () => caches.delete(name))
  await Promise.allSettled(older.map(deleteUnused))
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
  const own = await caches.match(request, { cacheName: CACHE, ignoreSearch: true })
  return own ?? (await caches.match(request, { ignoreSearch: true })) ?? fetch(request)
}

self.addEventListener('install', (event) => event.waitUntil(keepBuild()))
self.addEventListener('activate', (event) => {
  event.waitUntil(self.clients.claim())
  void deleteOlderBuilds() // Pages get no files while this event waits.
})
self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (origin !== self.location.origin || request.method !== 'GET') return
  if (BUILD.files.includes(pathname) || /^\/(_expo|assets)\//.test(pathname))
    event.respondWith(findFile(request))
  else if (request.mode === 'navigate') {
    event.respondWith(findPage())
    event.waitUntil(deleteOlderBuilds())
  }
})
