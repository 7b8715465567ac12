import Module from 'node:module'

type Resolve = (request: string, ...rest: unknown[]) => string

// The app's modules have variants for each platform, chosen by file name. Metro and Jest know the rule, Node does
// not: import this file first, and `./sqlite` is `./sqlite.node.ts` where there is one, else `./sqlite.web.ts`.
const loader = Module as unknown as { _resolveFilename: Resolve }
const resolve = loader._resolveFilename

loader._resolveFilename = (request, ...rest) => {
  if (!/^(\.|@\/)/.test(request)) return resolve(request, ...rest)
  for (const variant of ['.node', '.web']) {
    try {
      return resolve(request + variant, ...rest)
    } catch {
      continue
    }
  }
  return resolve(request, ...rest)
}
