import Module from 'node:module'

// A payment may open a web page, which takes packages that only a device can load. Nobody pays that way here.

type Load = (request: string, ...rest: unknown[]) => unknown
const loader = Module as unknown as { _load: Load }
const load = loader._load
loader._load = (request, ...rest) =>
  ['react-native', 'expo-web-browser'].includes(request) ? {} : load(request, ...rest)
