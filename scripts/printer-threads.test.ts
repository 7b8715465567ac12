import { readFileSync } from 'node:fs'

const { CLIENT, withEndingThreads } = require('./printer-threads')

test('the installed library is left without a lasting thread, however often the app is prebuilt', () => {
  const mended = withEndingThreads(readFileSync(CLIENT, 'utf8'))
  expect(mended).not.toMatch(/Executors\.new/)
  expect(withEndingThreads(mended)).toBe(mended)
})

test('a library that makes its threads in another way stops the build', () => {
  expect(() => withEndingThreads('listenExecutor = Executors.newCachedThreadPool();')).toThrow(/has changed/)
})
