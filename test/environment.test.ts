/*
 * Tests two promises of the test environment. For the first, it runs Jest in a child process on
 * two small files, and looks in the second for traces of timers, a request and a folder that the
 * first has left. For the second, it blocks its own process beyond a timeout and expects the
 * backend's answer to win.
 */
import { execFile } from 'node:child_process'
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { promisify } from 'node:util'

import { backend } from './backend'
import { type StandIn, startStandIn } from './http-stand-in'

const folder = mkdtempSync(path.join(tmpdir(), 'two-files-'))
let outside: StandIn
beforeAll(async () => {
  // The request to `/first` is held until `/second` is asked for. So its answer comes while the
  // second file runs, when it must no longer be heard.
  let answerFirst = () => {}
  outside = await startStandIn(({ path: asked }) => {
    if (asked === '/second') answerFirst()
    return asked === '/second' ? {} : new Promise((resolve) => (answerFirst = () => resolve({})))
  })
})
afterAll(async () => {
  rmSync(folder, { recursive: true })
  await outside.close()
})

test('what a file leaves running ends with it', async () => {
  writeFileSync(
    path.join(folder, 'first.test.js'),
    `test('goes on', () => {
      for (const start of [setTimeout, setInterval]) start(() => console.log('Late: ' + start.name), 50)
      fetch('${outside.url}/first').finally(() => console.log('Late: an answer'))
      require('node:fs').mkdtempSync(require('node:os').tmpdir() + '/left-')
    })`,
  )
  // Its 100 ms outlast the 50 ms of the first file's timers, which would have time to fire.
  writeFileSync(
    path.join(folder, 'second.test.js'),
    `test('comes after it', async () => {
      await fetch('${outside.url}/second')
      await new Promise((resolve) => setTimeout(resolve, 100))
    })`,
  )
  const config = { rootDir: folder, transform: {}, testEnvironment: path.join(__dirname, 'environment.js') }
  // With `--runInBand` both files share one process, so that what the first leaves could reach the
  // second.
  const jest = [
    require.resolve('jest/bin/jest'),
    '--runInBand',
    '--forceExit',
    '--config',
    JSON.stringify(config),
  ]
  // Puts the temporary folders of the run into `folder`, where the last check looks for them.
  const env = { ...process.env, TMPDIR: folder }
  const { stderr } = await promisify(execFile)(process.execPath, [...jest, 'first', 'second'], { env })
  expect(stderr).toContain('2 passed, 2 total')
  expect(stderr).not.toContain('Late')
  // The two test files and what Jest itself stores may stay; a `test-` folder, with `left-` in it,
  // may not.
  expect(readdirSync(folder, 'utf8').filter((name) => !/^(first|second|jest)/.test(name))).toEqual([])
})

test('on a busy machine, what the backend has answered comes before the end of patience', async () => {
  const answer = fetch(`${backend.url}/health`).then(() => 'answered')
  // 300 ms is the shortest delay for which `waitPatiently` lets the backend answer first.
  const late = new Promise((resolve) => setTimeout(() => resolve('given up'), 300))
  const busyUntil = performance.now() + 400
  // Blocks the event loop for 400 ms, so that the timer is overdue once the loop goes on.
  while (performance.now() < busyUntil);
  expect(await Promise.race([answer, late])).toBe('answered')
})
