const { getDefaultConfig } = require('expo/metro-config')
const config = getDefaultConfig(__dirname)
config.resolver.assetExts.push('wasm')
// zod brings its messages in some sixty languages, and takes the English ones by another path.
config.resolver.resolveRequest = (context, name, platform) =>
  /[\\/]zod[\\/]/.test(context.originModulePath) && /\/locales\/index\.c?js$/.test(name)
    ? { type: 'empty' }
    : context.resolveRequest(context, name, platform)
config.server.enhanceMiddleware = (middleware) => (req, res, next) => {
  res.setHeader('Cross-Origin-Embedder-Policy', 'credentialless')
  res.setHeader('Cross-Origin-Opener-Policy', 'same-origin')
  return middleware(req, res, next)
}
module.exports = config
