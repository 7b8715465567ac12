import { Buffer } from 'node:buffer'
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '..')
export const bin = (name) => path.join(root, 'node_modules/.bin', name)

/** Compares with npm's notes on its last installation, which leave out packages for other systems. */
function isInstalled() {
  const note = path.join(root, 'node_modules/.package-lock.json')
  if (!existsSync(note)) return false
  const [installed, wanted] = [note, path.join(root, 'package-lock.json')].map(
    (file) => JSON.parse(readFileSync(file, 'utf8')).packages,
  )
  return Object.entries(wanted).every(
    ([folder, { version, optional }]) =>
      folder === '' || (folder in installed ? installed[folder].version === version : optional),
  )
}

/** Runs one of the project's tools and returns what it prints. */
export function runQuietly(tool, args, env = {}) {
  return new Promise((resolve) => {
    const child = spawn(bin(tool), args, { cwd: root, env: { ...process.env, CI: '1', ...env } })
    const output = []
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => output.push(chunk))
    child.on('close', (code) => resolve({ isFine: code === 0, output: Buffer.concat(output).toString() }))
  })
}

function run(command, args) {
  return spawnSync(command, args, { cwd: root, stdio: 'inherit' }).status === 0
}

export function installPackages() {
  if (isInstalled()) return
  console.log('Installing packages (some minutes the first time) …')
  if (!run('npm', ['ci', '--no-audit', '--no-fund'])) {
    console.error('The packages could not be installed: see the lines above.')
    process.exit(1)
  }
}

function findBrowser() {
  const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']
  const folders = (process.env.PATH ?? '').split(path.delimiter)
  return names
    .flatMap((name) => folders.map((folder) => path.join(folder, name)))
    .find((file) => existsSync(file))
}

/**
 * Finds the browser for the tests: in CHROMIUM_PATH, on PATH or among the system's packages. Otherwise the test tool
 * downloads its own, and this returns nothing.
 */
export function installBrowser() {
  const found = process.env.CHROMIUM_PATH || findBrowser()
  if (found) return found
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    run('apt-get', ['update'])
    if (run('apt-get', ['install', '-y', 'chromium'])) return findBrowser()
  }
  if (!run(bin('playwright'), ['install', 'chromium'])) {
    console.error('No browser for the tests: install Chromium, or name it in CHROMIUM_PATH.')
    process.exit(1)
  }
}
