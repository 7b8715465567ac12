// A config plugin. The template signs releases with its public debug key, so anybody could sign an update.
const { withAppBuildGradle } = require('expo/config-plugins')

/** Android installs only a higher number over a lower one: 1.12.3 is 1012003. */
function versionCodeOf(version) {
  const [, ...parts] = /^(\d{1,3})\.(\d{1,3})\.(\d{1,3})$/.exec(version) ?? []
  if (parts.length === 0) throw new Error(`The version "${version}" must be three numbers below 1000`)
  return parts.reduce((code, part) => code * 1000 + Number(part), 0)
}

const SIGNING = `
// Releases are signed with the key in the environment, or not built.
def releaseKey = ['ANDROID_KEYSTORE', 'ANDROID_KEYSTORE_PASSWORD', 'ANDROID_KEY_ALIAS', 'ANDROID_KEY_PASSWORD'].collect { System.getenv(it) }
def hasReleaseKey = releaseKey.every { it }
android {
    signingConfigs {
        release {
            if (hasReleaseKey) {
                storeFile file(releaseKey[0])
                storePassword releaseKey[1]
                keyAlias releaseKey[2]
                keyPassword releaseKey[3]
            }
        }
    }
    buildTypes {
        release {
            signingConfig signingConfigs.release
        }
    }
}
tasks.matching { it.name == 'preReleaseBuild' }.configureEach {
    doFirst {
        if (!hasReleaseKey) throw new GradleException('A release needs its key: see "On Android" in README.md')
    }
}
`

/** It must be last in the file, to replace the template's own settings. */
const signed = (gradle) => (gradle.includes(SIGNING) ? gradle : gradle + SIGNING)

module.exports = (config) =>
  withAppBuildGradle(
    { ...config, android: { ...config.android, versionCode: versionCodeOf(config.version) } },
    (build) => {
      build.modResults.contents = signed(build.modResults.contents)
      return build
    },
  )
module.exports.versionCodeOf = versionCodeOf
