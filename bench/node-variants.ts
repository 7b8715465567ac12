import Module from 'node:module'

type Resolve = (request: string, ...rest: unknown[]) => string

// The app's modules have variants for each platform, chosen by file name. Metro and Jest know the rule, Node does
// not: import this file first, and `./sqlite` is `./sqlite.node.ts` where there is one.
const loader = Module as unknown as { _resolveFilename: Resolve }
const resolve = loader._resolveFilename

loader._resolveFilename = (request, ...rest) => {
  if (!/^(\.|@\/)/.test(request)) return resolve(request, ...rest)
  try {
    return resolve(`${request}.node`, ...rest)
  } catch {
    return resolve(request, ...rest)
  }
}
