import { execFileSync, spawnSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const sockets = require('./printer-sockets')
const { withRefusalsTold: search } = require('./printer-search')

const files = [sockets, search].flatMap((library) => library.names.map((name: string) => ({ name, library })))

test.each(files)('$name is mended, however often the app is prebuilt', ({ name, library }) => {
  const mended = library.mend(name, readFileSync(join(library.sources, name), 'utf8'))
  expect(mended).not.toMatch(/newSingleThread|newFixedThread|^ *mAdapter.startDiscovery/m)
  expect(library.mend(name, mended)).toBe(mended)
})

test('a library that makes its threads in another way stops the build', () => {
  const changed = 'listenExecutor = Executors.newCachedThreadPool();'
  expect(() => sockets.mend('TcpSocketClient.java', changed)).toThrow(/has changed/)
})

const withJdk = spawnSync('javac', ['-version']).status === 0 ? describe : describe.skip

withJdk('on Java, with stand-ins for Android', () => {
  let folder: string
  afterAll(() => rmSync(folder, { recursive: true }))
  beforeAll(() => {
    folder = mkdtempSync(join(tmpdir(), 'printer-sockets-'))
    const [client, socket] = ['TcpSocketClient.java', 'TcpSocket.java'].map((name) =>
      join(sockets.sources, name),
    )
    const mended = join(folder, 'TcpSocketClient.java')
    writeFileSync(mended, sockets.mend('TcpSocketClient.java', readFileSync(client!, 'utf8')))
    const standIns = readdirSync('test/java').map((name) => join('test/java', name))
    execFileSync('javac', ['-d', folder, mended, socket!, ...standIns])
  })

  test.each([
    { why: 'a printer is reached over the network that it is in', args: [], says: 'wifi, connected' },
    { why: 'a VPN that insists carries it', args: ['refused'], says: 'default, connected' },
  ])('$why', ({ args, says }) => {
    const program = ['-cp', folder, 'com.asterinet.react.tcpsocket.PrinterNetworks', ...args]
    expect(execFileSync('java', program, { encoding: 'utf8' })).toBe(says)
  })
})

test('the built app may look for printers without knowing where it is', () => {
  const config = execFileSync('npx', ['expo', 'config', '--type', 'introspect', '--json'], {
    encoding: 'utf8',
  })
  const { manifest } = JSON.parse(config)._internal.modResults.android.manifest
  expect(manifest['uses-permission']).toContainEqual({
    $: {
      'android:name': 'android.permission.BLUETOOTH_SCAN',
      'android:usesPermissionFlags': 'neverForLocation',
    },
  })
})
