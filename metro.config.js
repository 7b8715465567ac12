const { getDefaultConfig } = require('expo/metro-config')
const config = getDefaultConfig(__dirname)
config.resolver.assetExts.push('wasm')
const storage = require.resolve('./scripts/browser-storage.js')
config.resolver.resolveRequest = (context, name, platform) => {
  const { originModulePath: from } = context
  // zod includes its messages in some sixty languages, and loads the English ones from another path.
  if (/[\\/]zod[\\/]/.test(from) && /\/locales\/index\.c?js$/.test(name)) return { type: 'empty' }
  const isBrowserStorage =
    name.endsWith('/AccessHandlePoolVFS') && /expo-sqlite[\\/]web[\\/]worker/.test(from)
  return context.resolveRequest(context, isBrowserStorage ? storage : name, platform)
}
config.server.enhanceMiddleware = (middleware) => (req, res, next) => {
  res.setHeader('Cross-Origin-Embedder-Policy', 'credentialless')
  res.setHeader('Cross-Origin-Opener-Policy', 'same-origin')
  return middleware(req, res, next)
}
module.exports = config
