// A config plugin. To Android a scanner is a keyboard, often one with arrow keys ("navigation"). Without this, the
// app restarts whenever the scanner is plugged in, wakes up or falls asleep.
const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins')

module.exports = (config) =>
  withAndroidManifest(config, (manifest) => {
    const activity = AndroidConfig.Manifest.getMainActivityOrThrow(manifest.modResults).$
    const changes = new Set([...activity['android:configChanges'].split('|'), 'navigation'])
    activity['android:configChanges'] = [...changes].join('|')
    return manifest
  })
