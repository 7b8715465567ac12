// Everything that must hold before a change lands. Ends with "N passed, N failed".
import { Buffer } from 'node:buffer'
import { spawn } from 'node:child_process'
import { mkdtemp, readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'

import { bin, installBrowser, installPackages, root } from './install.mjs'

installPackages()
const browser = installBrowser()
await import('./route-types.mjs')
const { buildWeb } = await import('./web.mjs')

const results = await mkdtemp(path.join(tmpdir(), 'register-test-'))
const total = { passed: 0, failed: 0 }

function run(name, tool, args, env = {}) {
  const started = Date.now()
  return new Promise((resolve) => {
    const child = spawn(bin(tool), args, { cwd: root, env: { ...process.env, CI: '1', ...env } })
    const output = []
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => output.push(chunk))
    child.on('exit', (code) => {
      const seconds = Math.round((Date.now() - started) / 1000)
      console.log(`${code === 0 ? 'ok  ' : 'FAIL'}  ${name} (${seconds} s)`)
      if (code !== 0) console.log(Buffer.concat(output).toString())
      resolve(code === 0)
    })
  })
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
  const isFine = await run('browser tests', 'playwright', ['test', '--reporter=list,json'], {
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
])
await unitTests()
await check('Android bundle', 'expo', ['export', '-p', 'android', '--output-dir', 'dist-android'])
const isBuilt = await buildWeb().then(
  () => true,
  (error) => console.log(String(error)),
)
count(isBuilt ? 1 : 0, isBuilt ? 0 : 1)
if (isBuilt) await browserTests()

console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exit(total.failed === 0 ? 0 : 1)
