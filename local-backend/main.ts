import path from 'node:path'
import { parseArgs } from 'node:util'

import { startServer } from './server'

const { values } = parseArgs({
  options: { port: { type: 'string', default: '54321' }, memory: { type: 'boolean', default: false } },
})

async function main() {
  const server = await startServer({
    port: Number(values.port),
    dataDir: values.memory ? null : path.join(__dirname, '../.data/backend'),
  })
  // The first line of output is for programs that start this one.
  console.log(JSON.stringify({ url: server.url, anonKey: server.anonKey, mailUrl: server.mailUrl }))
  const stop = () => void server.close().then(() => process.exit(0))
  process.once('SIGINT', stop).once('SIGTERM', stop)
}

main().catch((error: unknown) => {
  console.error(error)
  process.exit(1)
})
