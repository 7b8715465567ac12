// A config plugin. It mends four faults of react-native-tcp-socket, each of which costs kitchen tickets.
const { readFile, writeFile } = require('node:fs/promises')
const path = require('node:path')

const { withDangerousMod } = require('expo/config-plugins')

const SOURCES = path.join(
  path.dirname(require.resolve('react-native-tcp-socket/package.json')),
  'android/src/main/java/com/asterinet/react/tcpsocket',
)

const inBackground = (work) => `executorService.execute(new Runnable() {
            @Override
            public void run() {
                ${work}
            }
        });`

/** By file: what stands there, and what takes its place. */
const MENDS = {
  'TcpSocketClient.java': [
    // Two threads for every connection, never ended: a busy day would end with Android refusing the app another one.
    // These run their tasks in the same order, and end after five idle seconds.
    [
      'Executors.newSingleThreadExecutor()',
      'new java.util.concurrent.ThreadPoolExecutor(0, 1, 5, java.util.concurrent.TimeUnit.SECONDS, new java.util.concurrent.LinkedBlockingQueue<Runnable>())',
    ],
    // A connection that is lost was not told of.
    ['private boolean closed = true;', 'private boolean closed = false;'],
    // There was no way to end a connection but to cut it off, with what the printer had not taken yet.
    [
      '    public ReadableMap getPeerCertificate() {',
      `    /** Says that nothing follows. Closes the socket when that was said before. */
    public void finish() {
        final Socket s = socket;
        try {
            if (s == null || s.isClosed()) return;
            if (s.isOutputShutdown()) destroy();
            else s.shutdownOutput();
        } catch (IOException e) {
            destroy();
        }
    }

    public ReadableMap getPeerCertificate() {`,
    ],
  ],
  'TcpSocketModule.java': [
    // All connections shared two threads: two printers that were off kept a third waiting.
    ['Executors.newFixedThreadPool(N_THREADS)', 'Executors.newCachedThreadPool()'],
    ['socketClient.destroy();', 'socketClient.finish();'],
    [
      `public void destroy(final Integer cId) {
        end(cId);`,
      `public void destroy(final Integer cId) {
        ${inBackground('getTcpClient(cId).destroy();')}`,
    ],
  ],
}

function mend(source, mends) {
  return mends.reduce((text, [faulty, sound]) => {
    const mended = text.includes(sound) ? text : text.replaceAll(faulty, sound)
    if (!mended.includes(sound))
      throw new Error(`react-native-tcp-socket has changed: see whether it still needs "${sound}".`)
    return mended
  }, source)
}

module.exports = (config) =>
  withDangerousMod(config, [
    'android',
    async (unchanged) => {
      for (const [name, mends] of Object.entries(MENDS)) {
        const file = path.join(SOURCES, name)
        await writeFile(file, mend(await readFile(file, 'utf8'), mends))
      }
      return unchanged
    },
  ])
Object.assign(module.exports, { SOURCES, MENDS, mend })
