import { AccessHandlePoolVFS } from '../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS.js'

// `metro.config.js` uses this in place of expo-sqlite's own file. There, an error of the browser breaks off SQLite in
// the middle. It then refuses every write until the page is reloaded.

const SQLITE_IOERR = 10
const SQLITE_FULL = 13

function codeOfFailure(write) {
  try {
    return write()
  } catch (error) {
    console.warn('[SQLite] The browser refused a write:', error)
    return error.name === 'QuotaExceededError' ? SQLITE_FULL : SQLITE_IOERR
  }
}

class SafeAccessHandlePoolVFS extends AccessHandlePoolVFS {
  static async create(name, module) {
    const storage = new SafeAccessHandlePoolVFS(name, module)
    await storage.isReady()
    return storage
  }

  jWrite(...write) {
    return codeOfFailure(() => super.jWrite(...write))
  }

  jTruncate(...change) {
    return codeOfFailure(() => super.jTruncate(...change))
  }

  jSync(...file) {
    return codeOfFailure(() => super.jSync(...file))
  }
}

export { SafeAccessHandlePoolVFS as AccessHandlePoolVFS }
