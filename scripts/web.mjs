import { createHash } from 'node:crypto'
import { createReadStream, existsSync } from 'node:fs'
import { readFile, readdir, stat, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs, promisify } from 'node:util'
import { brotliCompress } from 'node:zlib'

import { root, runQuietly } from './install.mjs'

const OUTPUT = path.join(root, 'dist-web')
const STAMP = path.join(OUTPUT, '.inputs')
const INPUTS = [
  'src',
  'assets',
  'public',
  'app.json',
  'babel.config.js',
  'metro.config.js',
  'package-lock.json',
  'scripts/browser-storage.js',
  'scripts/web.mjs',
  'scripts/service-worker.js',
]

async function listFiles(entry) {
  if (!(await stat(entry)).isDirectory()) return [entry]
  const children = (await readdir(entry)).sort()
  return (await Promise.all(children.map((child) => listFiles(path.join(entry, child))))).flat()
}

async function hashInputs() {
  const hash = createHash('sha256')
  for (const input of INPUTS) {
    for (const file of await listFiles(path.join(root, input))) {
      if (!/\.test\.tsx?$/.test(file))
        hash.update(`${path.relative(root, file)}\n`).update(await readFile(file))
    }
  }
  return hash.digest('hex')
}

/** Builds the register for browsers, unless the last build was made from the same files. */
export async function buildWeb() {
  const inputs = await hashInputs()
  if (existsSync(STAMP) && (await readFile(STAMP, 'utf8')) === inputs) return
  console.log('Building the register for the browser …')
  const args = ['export', '-p', 'web', '--output-dir', 'dist-web', '--clear'].slice(
    0,
    existsSync(OUTPUT) ? -1 : undefined,
  )
  const { isFine, output } = await runQuietly('expo', args)
  if (!isFine) {
    console.error(output)
    throw new Error('The build failed: see the lines above')
  }
  await addServiceWorker(OUTPUT)
  await compressScripts(path.join(OUTPUT, '_expo'))
  await writeFile(STAMP, inputs)
}

/** Writes a compressed copy (`.br`) of each script. */
async function compressScripts(folder) {
  const compress = async (file) =>
    writeFile(`${file}.br`, await promisify(brotliCompress)(await readFile(file)))
  await Promise.all((await listFiles(folder)).filter((file) => file.endsWith('.js')).map(compress))
}

/**
 * Makes a build store itself on the device. Writes its service worker with the list of all its files, and lets the
 * page start it. File names contain a hash, so a new build has a new worker.
 */
export async function addServiceWorker(folder) {
  const page = path.join(folder, 'index.html')
  const files = (await listFiles(folder))
    .filter((file) => file !== page && TYPES[path.extname(file)])
    .map((file) => `/${path.relative(folder, file).split(path.sep).join('/')}`)
  const version = createHash('sha256').update(files.join()).digest('hex').slice(0, 16)
  const worker = await readFile(path.join(root, 'scripts/service-worker.js'), 'utf8')
  await writeFile(
    path.join(folder, 'service-worker.js'),
    `const BUILD = ${JSON.stringify({ version, files })}\n${worker}`,
  )
  // While the page is open, its lock tells the worker not to delete the files of its build.
  const start = `<script>
      navigator.locks?.request('register-${version}', { mode: 'shared' }, () => new Promise(() => {}))
      navigator.serviceWorker?.register('/service-worker.js').catch(console.warn)
    </script>`
  await writeFile(page, (await readFile(page, 'utf8')).replace('</head>', `${start}</head>`))
}

const TYPES = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webp': 'image/webp',
}

/** Null for a request that cannot be about a page or a file. */
function readPath({ method, url }) {
  try {
    const name = decodeURIComponent(new URL(url, 'http://localhost').pathname)
    return ['GET', 'HEAD'].includes(method) && !name.includes('\0') ? name : null
  } catch {
    return null
  }
}

/**
 * Serves the build to this machine alone. The page gets `settings`, so that one build works with any backend. SQLite
 * needs shared memory, which browsers only allow with these two headers.
 */
export async function serveWeb({ port, settings, folder = OUTPUT }) {
  const script = `<script>globalThis.REGISTER_SETTINGS=${JSON.stringify(settings).replaceAll('<', '\\u003c')}</script>`
  const page = (await readFile(path.join(folder, 'index.html'), 'utf8')).replace('<head>', `<head>${script}`)
  const server = createServer((request, response) => {
    const name = readPath(request)
    if (name === null) return void response.writeHead(400).end()
    const file = path.join(folder, path.normalize(name))
    const type = TYPES[path.extname(file)]
    const headers = {
      'cross-origin-opener-policy': 'same-origin',
      'cross-origin-embedder-policy': 'credentialless',
    }
    if (type && file.startsWith(folder + path.sep) && !file.endsWith('index.html')) {
      const isHashed = name.startsWith('/_expo/') || name.startsWith('/assets/')
      const caching = isHashed ? 'public, max-age=31536000, immutable' : 'no-cache'
      const isCompressed = /\bbr\b/.test(request.headers['accept-encoding'] ?? '') && existsSync(`${file}.br`)
      if (isCompressed) Object.assign(headers, { 'content-encoding': 'br', vary: 'accept-encoding' })
      createReadStream(isCompressed ? `${file}.br` : file)
        .once('open', () =>
          response.writeHead(200, { ...headers, 'content-type': type, 'cache-control': caching }),
        )
        .once('error', () =>
          response.headersSent ? response.destroy() : response.writeHead(404, headers).end(),
        )
        .pipe(response)
    } else {
      response
        .writeHead(200, { ...headers, 'content-type': TYPES['.html'], 'cache-control': 'no-cache' })
        .end(page)
    }
  })
  await new Promise((resolve, reject) => server.once('error', reject).listen(port, '127.0.0.1', resolve))
  return server
}

// Run directly for the browser tests: `node scripts/web.mjs --port 8090 --settings '{"supabaseUrl": …}'`
if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { values } = parseArgs({ options: { port: { type: 'string' }, settings: { type: 'string' } } })
  await serveWeb({ port: Number(values.port), settings: JSON.parse(values.settings) })
}
