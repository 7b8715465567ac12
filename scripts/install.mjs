import { spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = path.join(path.dirname(fileURLToPath(import.meta.url)), '..')
export const bin = (name) => path.join(root, 'node_modules/.bin', name)

/** npm writes this file last: packages are complete when it is there and not older than the lock file. */
function isInstalled() {
  const installed = path.join(root, 'node_modules/.package-lock.json')
  return (
    existsSync(installed) &&
    statSync(installed).mtimeMs >= statSync(path.join(root, 'package-lock.json')).mtimeMs
  )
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
 * The browser for the tests: named by CHROMIUM_PATH, found on PATH, installed with the system's packages, or
 * downloaded by the test tool (which then finds its own, so nothing is returned).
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
