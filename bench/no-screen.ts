import Module from 'node:module'

// The app's hooks run here without its screens. What only a device can load stands for itself, and does nothing.

const nothing: object = new Proxy(() => nothing, {
  get: (_, name) => (typeof name === 'symbol' ? undefined : nothing),
  construct: () => nothing,
})

type Load = (request: string, ...rest: unknown[]) => unknown
const loader = Module as unknown as { _load: Load }
const load = loader._load
loader._load = (request, ...rest) =>
  /^(react-native|expo-|sonner-native)|\.ttf$/.test(request) ? nothing : load(request, ...rest)
