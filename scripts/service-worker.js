/* global BUILD */
// Stores one build on the device, so that the register starts and opens every screen without a network.
// `addServiceWorker` of web.mjs puts `BUILD` above these lines.

const CACHE = `register-${BUILD.version}`
const PAGE = '/'
/** A start must not wait longer for a network that does not answer. */
const PATIENCE_MS = 3000
/** A page that is being replaced by the next one ends within this time. */
const PAGE_END_MS = 20_000

/**
 * Stores what is missing: all of it, or nothing. When the power goes, files may get lost that were stored just before, or
 * the browser can neither read its cache nor fill it.
 */
async function keepBuild() {
  const reading = caches.open(CACHE).then((cache) => cache.keys())
  const kept = await reading.catch(() => caches.delete(CACHE).then(() => []))
  const urls = kept.map(({ url }) => url)
  // The browser's own cache fails for a big file that the page is loading at the same moment.
  const files = [PAGE, ...BUILD.files].map((name) => new Request(name, { cache: 'no-store' }))
  const cache = await caches.open(CACHE)
  await cache.addAll(files.filter(({ url }) => !urls.includes(url)))
}

/**
 * An open page loads a screen's file when the screen is first opened, so its build must stay until the page is gone.
 */
async function deleteOlderBuilds() {
  // The next worker is storing its build.
  if (self.registration.installing || self.registration.waiting) return
  const older = (await caches.keys()).filter((name) => name.startsWith('register-') && name !== CACHE)
  const deleteUnused = (name) =>
    navigator.locks.request(name, { signal: AbortSignal.timeout(PAGE_END_MS) }, () => caches.delete(name))
  await Promise.allSettled(older.map(deleteUnused))
}

/**
 * The server's page comes first, since it names the newest build and has the settings. The stored page has its
 * headers too, without which SQLite gets no shared memory.
 */
async function findPage(event) {
  const cache = await caches.open(CACHE)
  const fresh = await fetch(PAGE, { signal: AbortSignal.timeout(PATIENCE_MS) }).catch(() => null)
  const text =
    fresh?.ok &&
    (await fresh
      .clone()
      .text()
      .catch(() => null))
  if (!text) return (await caches.match(PAGE, { cacheName: CACHE })) ?? fetch(PAGE)

  // A newer build's worker stores its page, together with its scripts.
  const scripts = [...text.matchAll(/<script src="([^"]+)"/g)]
  if (scripts.every(([, name]) => BUILD.files.includes(name))) {
    // What is written anew is on the disk half a minute later. Until then a power cut would take the only page.
    const kept = await cache
      .match(PAGE)
      .then((page) => page?.text())
      .catch(() => null)
    if (kept !== text) await cache.put(PAGE, fresh.clone()).catch(console.warn)
    event.waitUntil(keepBuild())
  }
  return fresh
}

async function findFile(request) {
  const own = await caches.match(request, { cacheName: CACHE, ignoreSearch: true })
  return own ?? (await caches.match(request, { ignoreSearch: true })) ?? fetch(request)
}

self.addEventListener('install', (event) => event.waitUntil(keepBuild().then(() => self.skipWaiting())))
self.addEventListener('activate', (event) => {
  event.waitUntil(self.clients.claim())
  void deleteOlderBuilds() // Not awaited: pages get no files during this event.
})
self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (origin !== self.location.origin || request.method !== 'GET') return
  if (BUILD.files.includes(pathname) || /^\/(_expo|assets)\//.test(pathname))
    event.respondWith(findFile(request))
  else if (request.mode === 'navigate') {
    event.respondWith(findPage(event))
    event.waitUntil(deleteOlderBuilds())
  }
})
