// Calls the global `stopTestBackend` if there is one, and otherwise does nothing.
module.exports = async function stopBackend() {
  globalThis.stopTestBackend?.()
}
