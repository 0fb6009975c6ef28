/*
 * npm run bench               every figure, each with its aim
 * npm run bench -- backend    those whose name begins so
 *
 * Figures mean something only on a machine that does nothing else.
 */

interface Figure {
  what: string
  value: number
  unit: string
  /** The most it should be; figures without one are only watched. */
  aim?: number
}

const MEASURES: Record<string, () => Promise<Figure[]>> = {
  backend: async () => (await import('./backend')).measureBackend(),
  'first load': async () => (await import('./firstLoad')).measureFirstLoad(),
  catalogue: async () => (await import('./catalogue')).measureCatalogue(),
  printing: async () => (await import('./printing')).measurePrinting(),
  'till pay': async () => (await import('./tillPay')).measureTillPay(),
  history: async () => {
    const { historySpace } = await import('./historySpace')
    const { megabytesAYear, cashUpMs } = await historySpace()
    return [
      { what: 'a year of a busy branch on each till', value: megabytesAYear, unit: 'MB' },
      { what: 'the figures for one cash-up', value: cashUpMs, unit: 'ms' },
    ]
  },
  'till start': async () => (await import('./tillStart')).measureTillStart(),
  'till screen': async () => (await import('./tillScreen')).measureTillScreen(),
  'till grid': async () => (await import('./tillGrid')).measureTillGrid(),
  'offline sales': async () => (await import('./offlineSales')).measureOfflineSales(),
  'print queue': async () => (await import('./printQueue')).measurePrintQueue(),
  'data table': async () => {
    const { measureDataTable } = await import('./dataTable')
    const { worstFrameMs, medianFrameMs } = await measureDataTable()
    return [
      { what: 'scrolling 10,000 rows, worst frame', value: worstFrameMs, unit: 'ms', aim: 32 },
      { what: 'scrolling 10,000 rows, median frame', value: medianFrameMs, unit: 'ms' },
    ]
  },
}

export type { Figure }

const wanted = process.argv.slice(2).join(' ')
const chosen = Object.entries(MEASURES).filter(([name]) => name.startsWith(wanted))
if (chosen.length === 0) {
  console.error(`No such figures: ${wanted}. There are: ${Object.keys(MEASURES).join(', ')}.`)
  process.exit(1)
}
for (const [name, measure] of chosen) {
  console.log(`\n${name}`)
  for (const { what, value, unit, aim } of await measure()) {
    const verdict = aim === undefined ? '' : value <= aim ? `  (aim ${aim})` : `  (aim ${aim}: MISSED)`
    console.log(`  ${what.padEnd(64)} ${value.toFixed(value < 10 ? 1 : 0).padStart(7)} ${unit}${verdict}`)
  }
}
process.exit()
