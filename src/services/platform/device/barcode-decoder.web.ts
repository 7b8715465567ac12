import { Asset } from 'expo-asset'

// eslint-disable-next-line @typescript-eslint/no-require-imports -- an asset, of a kind that the rule does not know
const locateFile = () => Asset.fromModule(require('zxing-wasm/reader/zxing_reader.wasm')).uri

/** By itself the scanner would download its decoder from a foreign host. */
export async function prepareDecoder(): Promise<void> {
  const { prepareZXingModule, purgeZXingModule } = await import('barcode-detector')
  try {
    await prepareZXingModule({ overrides: { locateFile }, fireImmediately: true })
  } catch (error) {
    // Otherwise the library remembers the failure, and the next opening fails without a try.
    purgeZXingModule()
    throw error
  }
}
