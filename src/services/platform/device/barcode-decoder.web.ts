import { Asset } from 'expo-asset'

// eslint-disable-next-line @typescript-eslint/no-require-imports -- an asset, of a kind that the rule does not know
const locateFile = () => Asset.fromModule(require('zxing-wasm/reader/zxing_reader.wasm')).uri

/** Left to itself, the browser's scanner would fetch its decoder from a foreign host. */
export async function prepareDecoder(): Promise<void> {
  const { prepareZXingModule, purgeZXingModule } = await import('barcode-detector')
  try {
    await prepareZXingModule({ overrides: { locateFile }, fireImmediately: true })
  } catch (error) {
    // The failure would be remembered, and the next opening fail without a try.
    purgeZXingModule()
    throw error
  }
}
