// A config plugin. A scanner is a keyboard to Android, often one with arrow keys, which count as "navigation". Unless
// the activity takes that change itself, it is restarted whenever the scanner is plugged in, wakes or falls asleep.
const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins')

module.exports = (config) =>
  withAndroidManifest(config, (manifest) => {
    const activity = AndroidConfig.Manifest.getMainActivityOrThrow(manifest.modResults).$
    const changes = new Set([...activity['android:configChanges'].split('|'), 'navigation'])
    activity['android:configChanges'] = [...changes].join('|')
    return manifest
  })
