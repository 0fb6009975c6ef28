/*
 * Stands between a page's print connector and a fake tray. Each socket message is parsed as a
 * call, passed to the tray, and answered with its result or its error.
 */
import type { BrowserContext } from '@playwright/test'
import type { QzPrintItem } from '../../src/printing/qz/connector'
import type { FakeQzTray } from '../../src/printing/testing/fakeQzTray'

interface Call {
  uid: string
  call?: string
  params?: { printer: { name: string }; options: { jobName: string }; data: QzPrintItem[] }
}

/** Has a QZ Tray answer on the computer of these pages, as its own connector calls it. */
export async function plugInQzTray(context: BrowserContext, tray: FakeQzTray): Promise<void> {
  const answer = ({ call, params }: Call): unknown => {
    if (call === 'getVersion') return '2.2.4'
    if (call === 'printers.find') return tray.printers.find()
    if (call === 'printers.getDefault') return tray.printers.getDefault()
    if (call !== 'print' || !params) return null
    return tray.print({ printer: params.printer.name, ...params.options }, params.data)
  }
  await context.routeWebSocket(/^wss?:\/\/localhost:8\d{3}/, (socket) => {
    // Read at each new connection, so a test can stop the tray and start it again.
    if (!tray.running) return void socket.close()
    socket.onMessage(async (message) => {
      if (message === 'ping') return
      const request: Call = JSON.parse(String(message))
      // JSON leaves out undefined, so an empty result is sent as null.
      const reply = await Promise.resolve(answer(request)).then(
        (result) => ({ result: result ?? null }),
        (error) => ({ error: (error as Error).message }),
      )
      // The uid ties the reply to its request, as answers may finish out of order.
      socket.send(JSON.stringify({ uid: request.uid, ...reply }))
    })
  })
}
