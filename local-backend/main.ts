import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { parseArgs } from 'node:util'

import { startServer, type BackendServer } from './server'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '54321' },
    memory: { type: 'boolean', default: false },
    seed: { type: 'boolean', default: false },
    // With it, the backend ends together with the program that started it, also after a crash.
    attached: { type: 'boolean', default: false },
  },
})

/** Fills an empty backend with the demo shop. */
async function seed(server: BackendServer) {
  const sql = await readFile(path.join(__dirname, '../supabase/seed.sql'), 'utf8')
  await server.context.database.asPlatform(async (tx) => {
    const { rows } = await tx.query('select 1 from auth.users limit 1')
    if (rows.length === 0) await tx.exec(sql)
  })
}

async function main() {
  const server = await startServer({
    port: Number(values.port),
    dataDir: values.memory ? null : path.join(__dirname, '../.data/backend'),
  })
  if (values.seed) await seed(server)
  // Programs that start this one read the first line of output.
  console.log(JSON.stringify({ url: server.url, anonKey: server.anonKey, mailUrl: server.mailUrl }))
  const stop = () => void server.close().then(() => process.exit(0))
  process.once('SIGINT', stop).once('SIGTERM', stop)
  if (values.attached) process.stdin.once('end', stop).resume()
}

main().catch((error: unknown) => {
  console.error(error)
  process.exit(1)
})
