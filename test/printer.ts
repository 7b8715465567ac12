import { createServer, type AddressInfo } from 'node:net'

export type TestPrinter = Awaited<ReturnType<typeof startPrinter>>

/** A network printer on this machine. Call `switchOff` when the test ends. */
export async function startPrinter(name = 'Counter') {
  const jobs: string[] = []
  let refusalsLeft = 0
  let connections = 0

  const server = createServer((socket) => {
    connections++
    if (refusalsLeft > 0) {
      refusalsLeft--
      socket.resetAndDestroy()
      return
    }
    let job = ''
    socket.on('data', (chunk) => (job += chunk.toString('latin1')))
    socket.on('end', () => jobs.push(job))
    socket.on('error', () => socket.destroy())
  }).unref()
  const listen = (port: number) => new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve))
  await listen(0)
  const { port } = server.address() as AddressInfo

  return {
    /** As `savePrinterConnection` and `printRawTextWithPrinter` take it. */
    record: {
      id: `net:127.0.0.1:${port}`,
      name,
      connectionType: 'Network' as const,
      ipAddress: '127.0.0.1',
      port: String(port),
      isConnected: true,
    },
    /** What each connection brought, one character per byte. A job is here by the time its print resolves. */
    jobs,
    /** Refused ones too. */
    countConnections: () => connections,
    /** Resets the next connections without reading them; all of them when no number is given. */
    refuse: (times = Infinity) => void (refusalsLeft = times),
    switchOff: () => new Promise<void>((resolve) => server.close(() => resolve())),
    switchOn: () => listen(port),
  }
}
