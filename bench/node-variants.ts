import { readdirSync } from 'node:fs'
import Module from 'node:module'
import path from 'node:path'

type Resolve = (request: string, ...rest: unknown[]) => string

// The app's modules have variants for each platform, chosen by file name. Metro and Jest know the rule, Node does
// not: import this file first, and `./sqlite` is `./sqlite.node.ts` where there is one, else `./sqlite.web.ts`.
const loader = Module as unknown as { _resolveFilename: Resolve }
const resolve = loader._resolveFilename

// Few have any. To look for those of every module takes a second.
const variants = new Set(
  readdirSync(path.join(__dirname, '../src'), { recursive: true, encoding: 'utf8' }).flatMap(
    (file) => /([^\\/]+\.(node|web))\.tsx?$/.exec(file)?.[1] ?? [],
  ),
)

loader._resolveFilename = (request, ...rest) => {
  if (!/^(\.|@\/)/.test(request)) return resolve(request, ...rest)
  for (const variant of ['.node', '.web']) {
    if (!variants.has(path.basename(request) + variant)) continue
    try {
      return resolve(request + variant, ...rest)
    } catch {
      continue
    }
  }
  return resolve(request, ...rest)
}
