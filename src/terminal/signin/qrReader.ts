import wasmUrl from 'zxing-wasm/reader/zxing_reader.wasm?url'

export type QrReader = (picture: HTMLVideoElement) => Promise<string | null>

interface Detector {
  detect: (picture: HTMLVideoElement) => Promise<{ rawValue: string }[]>
}
interface DetectorClass {
  new (options: { formats: 'qr_code'[] }): Detector
  getSupportedFormats: () => Promise<readonly string[]>
}

/** The platform's own reader where it has one, as on Android; elsewhere one that comes with the application. */
export async function openQrReader(): Promise<QrReader> {
  const platform = (window as { BarcodeDetector?: DetectorClass }).BarcodeDetector
  const hasOwn = (await platform?.getSupportedFormats().catch(() => null))?.includes('qr_code')
  const Reader = hasOwn ? platform! : await loadReader()
  const detector = new Reader({ formats: ['qr_code'] })
  return async (picture) => (await detector.detect(picture))[0]?.rawValue ?? null
}

async function loadReader(): Promise<DetectorClass> {
  const { BarcodeDetector, prepareZXingModule } = await import('barcode-detector/ponyfill')
  // By itself it fetches its core from somebody else's server.
  prepareZXingModule({
    overrides: {
      locateFile: (file: string, folder: string) => (file.endsWith('.wasm') ? wasmUrl : folder + file),
    },
  })
  return BarcodeDetector
}
