import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from '@playwright/test'
import { build, preview } from 'vite'
import { findBrowser } from '../scripts/browser'
import { startLoopbackPrinter } from '../src/printing/testing/loopbackPrinter'
import type { Figure } from './run'

const ROOT = fileURLToPath(new URL('..', import.meta.url))
const PAGE = 'src/printing/testing/slips.html'
const PAGE_PORT = 5500
const PRINTER_PORT = 5501
const RECEIPTS = 50

/**
 * Prints receipts without a logo from a production build to a network printer on this machine: from the call to the
 * last byte at the printer.
 */
export async function measurePrinting(): Promise<Figure[]> {
  const outDir = await mkdtemp(join(tmpdir(), 'printing-'))
  await build({
    root: ROOT,
    logLevel: 'error',
    build: { outDir, emptyOutDir: true, rolldownOptions: { input: join(ROOT, PAGE) } },
  })
  const printer = await startLoopbackPrinter(PRINTER_PORT)
  const server = await preview({
    root: ROOT,
    build: { outDir },
    preview: { port: PAGE_PORT, host: '127.0.0.1' },
  })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const page = await browser.newPage()
    await page.goto(`${server.resolvedUrls!.local[0]}${PAGE}`)
    await page.getByText('Wallet payment').waitFor()
    // A text: the runner's compiler would put helpers into a function that the page lacks.
    const { calls, answers } = (await page.evaluate(`(async () => {
      const { printReceipt, setActivePrinter, receipt } = printing
      setActivePrinter({ connectionType: 'network', ipAddress: '${printer.address}' })
      const hear = async () => {
        const reply = await fetch('http://${printer.address}/cgi-bin/epos/service.cgi', { method: 'POST', body: '?' })
        await reply.text()
      }
      const calls = []
      const answers = []
      for (let at = 0; at < ${RECEIPTS}; at++) {
        calls.push(performance.timeOrigin + performance.now())
        await printReceipt({ ...receipt, logoUrl: undefined })
        const asked = performance.now()
        await hear()
        answers.push(performance.now() - asked)
      }
      return { calls, answers }
    })()`)) as Record<'calls' | 'answers', number[]>
    if (printer.prints.length !== RECEIPTS) throw new Error('The printer did not get every receipt.')
    const times = printer.arrivals.map((arrival, at) => arrival - calls[at]!)
    const [firstMs, ...later] = times
    later.sort((one, other) => one - other)
    // Any answer of the printer: nothing can be printed sooner.
    answers.sort((one, other) => one - other)
    const unit = 'ms'
    return [
      { what: 'first receipt, to the last byte at the printer', value: firstMs!, unit },
      {
        what: 'later receipts, median',
        value: later[Math.floor(later.length / 2)]!,
        unit,
        floor: answers[Math.floor(RECEIPTS / 2)]!,
        aim: 3,
      },
      { what: 'later receipts, worst', value: later.at(-1)!, unit },
    ]
  } finally {
    await browser.close()
    await server.close()
    await printer.close()
    await rm(outDir, { recursive: true })
  }
}
