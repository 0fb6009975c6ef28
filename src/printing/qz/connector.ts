/** What is used of QZ Tray's own connector, `qz-tray`. */
export interface QzConnector {
  websocket: {
    isActive(): boolean
    connect(options: { retries: number; delay: number }): Promise<unknown>
    disconnect(): Promise<unknown>
    setClosedCallbacks(callback: () => void): void
    setErrorCallbacks(callback: (error: unknown) => void): void
  }
  security: {
    setCertificatePromise(
      handler: (resolve: (certificate: string) => void) => void,
      options: { rejectOnFailure: boolean },
    ): void
    setSignatureAlgorithm(algorithm: 'SHA512'): void
    setSignaturePromise(factory: (text: string) => (resolve: (signature: string) => void) => void): void
  }
  printers: { find(): Promise<unknown>; getDefault(): Promise<unknown> }
  configs: { create(printer: string, options: { jobName: string }): unknown }
  print(config: unknown, data: QzPrintItem[]): Promise<unknown>
}

export interface QzPrintItem {
  type: 'raw' | 'pixel'
  format: 'command' | 'image' | 'html'
  flavor: 'base64' | 'file' | 'plain'
  data: string
  options?: { language: 'ESCPOS'; dotDensity: 'double' }
}

/** Most terminals never print through QZ Tray, so its connector is no part of their first load. */
export async function loadQzConnector(): Promise<QzConnector> {
  const { default: qz } = await import('qz-tray')
  return qz as QzConnector
}
