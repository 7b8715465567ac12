// Everything that must hold before a change lands. Ends with "N passed, N failed".
import { mkdtemp, readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'

import { installBrowser, installPackages, runQuietly } from './install.mjs'

installPackages()
const browser = installBrowser()
await import('./route-types.mjs')
const { buildWeb } = await import('./web.mjs')

const results = await mkdtemp(path.join(tmpdir(), 'register-test-'))
const total = { passed: 0, failed: 0 }

async function run(name, tool, args, env) {
  const started = Date.now()
  const { isFine, output } = await runQuietly(tool, args, env)
  const seconds = Math.round((Date.now() - started) / 1000)
  console.log(`${isFine ? 'ok  ' : 'FAIL'}  ${name} (${seconds} s)`)
  if (!isFine) console.log(output.replaceAll(/^PASS .*\n/gm, ''))
  return isFine
}

function count(passed, failed) {
  total.passed += passed
  total.failed += failed
}

async function check(name, tool, args) {
  const isFine = await run(name, tool, args)
  count(isFine ? 1 : 0, isFine ? 0 : 1)
  return isFine
}

async function readReport(file) {
  try {
    return JSON.parse(await readFile(file, 'utf8'))
  } catch (error) {
    console.log(`No report was written: ${error.message}`)
    return null
  }
}

async function unitTests() {
  const file = path.join(results, 'jest.json')
  const isFine = await run('unit and integration tests', 'jest', ['--ci', '--json', `--outputFile=${file}`])
  const report = await readReport(file)
  const failed = (report?.numFailedTests ?? 0) + (report?.numRuntimeErrorTestSuites ?? 0)
  count(report?.numPassedTests ?? 0, isFine ? failed : Math.max(failed, 1))
}

async function browserTests() {
  const file = path.join(results, 'playwright.json')
  // Recording traces takes a third of the time. `npm run test:e2e <file>` records one for each failure.
  const isFine = await run('browser tests', 'playwright', ['test', '--trace=off', '--reporter=dot,json'], {
    PLAYWRIGHT_JSON_OUTPUT_NAME: file,
    ...(browser && { CHROMIUM_PATH: browser }),
  })
  const stats = (await readReport(file))?.stats
  const failed = (stats?.unexpected ?? 0) + (stats?.flaky ?? 0)
  count(stats?.expected ?? 0, isFine ? failed : Math.max(failed, 1))
}

await Promise.all([
  check('types', 'tsc', ['--noEmit']),
  check('lint', 'eslint', ['.', '--max-warnings', '0']),
  check('import rules', 'depcruise', [
    '--config',
    '.dependency-cruiser.cjs',
    'src',
    'local-backend',
    'supabase',
    'test',
    'e2e',
    'bench',
  ]),
  check('format', 'prettier', ['--check', '--log-level', 'warn', '.']),
  check('backend row types are current', 'tsx', ['scripts/generate-types.ts', '--check']),
  check('Android bundle', 'expo', ['export', '-p', 'android', '--output-dir', 'dist-android']),
])
await unitTests()
const isBuilt = await buildWeb().then(
  () => true,
  (error) => console.log(String(error)),
)
count(isBuilt ? 1 : 0, isBuilt ? 0 : 1)
if (isBuilt) await browserTests()

console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exit(total.failed === 0 ? 0 : 1)
