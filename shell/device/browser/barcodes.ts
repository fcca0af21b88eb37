import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill'
import wasm from 'zxing-wasm/reader/zxing_reader.wasm?url'

/** Brings its program along. Otherwise it would fetch that from a public host, and only with the first picture. */
export async function startDetector(): Promise<BarcodeDetector> {
  const answer = await fetch(wasm)
  if (!answer.ok) throw new Error(`${wasm}: ${answer.status}`)
  prepareZXingModule({ overrides: { wasmBinary: await answer.arrayBuffer() } })
  return new BarcodeDetector()
}
