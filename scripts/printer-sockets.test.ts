import { readFileSync } from 'node:fs'
import { join } from 'node:path'

const { MENDS, mend, SOURCES } = require('./printer-sockets')

test.each(Object.keys(MENDS))('%s is mended, however often the app is prebuilt', (name) => {
  const mended = mend(readFileSync(join(SOURCES, name), 'utf8'), MENDS[name])
  expect(mended).not.toMatch(/newSingleThread|newFixedThread/)
  expect(mend(mended, MENDS[name])).toBe(mended)
})

test('a library that makes its threads in another way stops the build', () => {
  const changed = 'listenExecutor = Executors.newCachedThreadPool();'
  expect(() => mend(changed, MENDS['TcpSocketClient.java'])).toThrow(/has changed/)
})
