// A config plugin for finding Bluetooth printers.
const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins')

const mendLibrary = require('./mend-library')

const SCAN = 'android.permission.BLUETOOTH_SCAN'

/** Android 10 and 11 refuse a search while Location is off. The library then waited for ever and began no other. */
const withRefusalsTold = mendLibrary(
  'react-native-bluetooth-classic',
  'android/src/main/java/kjd/reactnative/bluetooth',
  {
    'RNBluetoothClassicModule.java': [
      [
        '            mAdapter.startDiscovery();',
        `            if (!mAdapter.startDiscovery()) {
                getReactApplicationContext().unregisterReceiver(mDiscoveryReceiver);
                mDiscoveryReceiver = null;
                promise.reject(Exceptions.DISCOVERY_FAILED.name(),
                        Exceptions.DISCOVERY_FAILED.message("Android has refused it"));
            }`,
      ],
    ],
  },
)

/** Without this flag, Android 12 and later show no printers to an app without the right to locate the device. */
const withScanPermission = (config) =>
  withAndroidManifest(config, (manifest) => {
    const { modResults } = manifest
    AndroidConfig.Permissions.ensurePermission(modResults, SCAN)
    const permission = modResults.manifest['uses-permission'].find(({ $ }) => $['android:name'] === SCAN)
    permission.$['android:usesPermissionFlags'] = 'neverForLocation'
    return manifest
  })

module.exports = (config) => withScanPermission(withRefusalsTold(config))
Object.assign(module.exports, { withRefusalsTold })
