// A config plugin. react-native-tcp-socket gives every connection two threads and never ends them. Each print is a
// connection, so a busy day would end with Android refusing the app another thread.
const { readFile, writeFile } = require('node:fs/promises')
const path = require('node:path')

const { withDangerousMod } = require('expo/config-plugins')

const CLIENT = path.join(
  path.dirname(require.resolve('react-native-tcp-socket/package.json')),
  'android/src/main/java/com/asterinet/react/tcpsocket/TcpSocketClient.java',
)

const LASTING = 'Executors.newSingleThreadExecutor()'
/** Runs its tasks in the same order, on one thread that ends after five idle seconds. */
const ENDING =
  'new java.util.concurrent.ThreadPoolExecutor(0, 1, 5, java.util.concurrent.TimeUnit.SECONDS, new java.util.concurrent.LinkedBlockingQueue<Runnable>())'

function withEndingThreads(source) {
  const mended = source.replaceAll(LASTING, ENDING)
  if (!mended.includes(ENDING))
    throw new Error('react-native-tcp-socket has changed: see whether it ends its threads by itself now.')
  return mended
}

module.exports = (config) =>
  withDangerousMod(config, [
    'android',
    async (unchanged) => {
      await writeFile(CLIENT, withEndingThreads(await readFile(CLIENT, 'utf8')))
      return unchanged
    },
  ])
Object.assign(module.exports, { CLIENT, withEndingThreads })
