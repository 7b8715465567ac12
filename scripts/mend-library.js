// For config plugins that correct the Android sources of a library, until the library does so itself.
const { readFile, writeFile } = require('node:fs/promises')
const path = require('node:path')

const { withDangerousMod } = require('expo/config-plugins')

/** `mends` has the pairs of old and new text for each file. */
module.exports = function mendLibrary(library, folder, mends) {
  const sources = path.join(path.dirname(require.resolve(`${library}/package.json`)), folder)

  const mend = (name, source) =>
    mends[name].reduce((text, [faulty, sound]) => {
      const mended = text.includes(sound) ? text : text.replaceAll(faulty, sound)
      if (!mended.includes(sound))
        throw new Error(`${library} has changed: see whether it still needs "${sound}".`)
      return mended
    }, source)

  const plugin = (config) =>
    withDangerousMod(config, [
      'android',
      async (unchanged) => {
        for (const name of Object.keys(mends)) {
          const file = path.join(sources, name)
          await writeFile(file, mend(name, await readFile(file, 'utf8')))
        }
        return unchanged
      },
    ])
  return Object.assign(plugin, { sources, names: Object.keys(mends), mend })
}
