import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill'
import wasm from 'zxing-wasm/reader/zxing_reader.wasm?url'

// Otherwise it would fetch the file from a public host.
prepareZXingModule({ overrides: { locateFile: () => wasm } })

export { BarcodeDetector }
