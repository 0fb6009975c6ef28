import { spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'

/*
 * npm run bench               every figure, each with its aim
 * npm run bench -- backend    those whose name begins so
 *
 * What has a floor says the same on every machine, at any time. Other times mean something only on a machine that does
 * nothing else.
 */

interface Figure {
  what: string
  value: number
  unit: string
  /** The least that this machine needs for the same, measured in the same run. */
  floor?: number
  /** The most it should be, in floors where there is one; figures without an aim are only watched. */
  aim?: number
}

const MEASURES: Record<string, () => Promise<Figure[]>> = {
  backend: async () => (await import('./backend')).measureBackend(),
  'first load': async () => (await import('./firstLoad')).measureFirstLoad(),
  catalogue: async () => (await import('./catalogue')).measureCatalogue(),
  printing: async () => (await import('./printing')).measurePrinting(),
  'till pay': async () => (await import('./tillPay')).measureTillPay(),
  history: async () => (await import('./historySpace')).measureHistory(),
  'till start': async () => (await import('./tillStart')).measureTillStart(),
  'till screen': async () => (await import('./tillScreen')).measureTillScreen(),
  'till grid': async () => (await import('./tillGrid')).measureTillGrid(),
  'offline sales': async () => (await import('./offlineSales')).measureOfflineSales(),
  'print queue': async () => (await import('./printQueue')).measurePrintQueue(),
  restaurant: async () => (await import('./restaurant')).measureRestaurant(),
  'web orders': async () => (await import('./webOrders')).measureWebOrders(),
  'data table': async () => (await import('./dataTable')).measureDataTable(),
}

export type { Figure }

/** The longest takes three minutes where much else runs. */
const PART_LIMIT_MS = 10 * 60_000

const write = (value: number) => value.toFixed(value < 10 ? 1 : 0)

const reached = ({ value, floor }: Figure) => (floor === undefined ? value : value / floor)
const isMissed = (figure: Figure) => figure.aim !== undefined && reached(figure) > figure.aim

function describe(figure: Figure): string {
  const { what, value, unit, floor, aim } = figure
  const ratio =
    floor === undefined ? '' : `  ${write(reached(figure))} times the floor of ${write(floor)} ${unit}`
  const verdict = aim === undefined ? '' : `  (aim ${aim}${isMissed(figure) ? ': MISSED' : ''})`
  return `  ${what.padEnd(64)} ${write(value).padStart(7)} ${unit}${ratio}${verdict}`
}

/** The status of a process whose figures are there, one of them beyond its aim. */
const MISSED = 3

async function measureHere(name: string): Promise<number> {
  console.log(`\n${name}`)
  const figures = await MEASURES[name]!()
  for (const figure of figures) console.log(describe(figure))
  return figures.some(isMissed) ? MISSED : 0
}

/** In a process of its own: one that breaks, hangs or leaves something running is no matter to the others. */
function measureApart(name: string): number | null {
  const run = [...process.execArgv, fileURLToPath(import.meta.url), name]
  return spawnSync(process.execPath, run, { stdio: 'inherit', timeout: PART_LIMIT_MS }).status
}

const wanted = process.argv.slice(2).join(' ')
const chosen = Object.keys(MEASURES).filter((name) => name.startsWith(wanted))
if (chosen.length === 0) {
  console.error(`No such figures: ${wanted}. There are: ${Object.keys(MEASURES).join(', ')}.`)
  process.exit(1)
}
if (chosen.length === 1) process.exit(await measureHere(chosen[0]!))

// Said once more at the end, and by the status: among so many lines nobody reads it.
const ended = chosen.map((name) => ({ name, status: measureApart(name) }))
const names = (those: typeof ended) => those.map(({ name }) => name).join(', ')
const missed = ended.filter(({ status }) => status === MISSED)
const broken = ended.filter(({ status }) => status !== MISSED && status !== 0)
if (missed.length > 0) console.error(`\nBeyond an aim: ${names(missed)}. The lines above say MISSED.`)
if (broken.length > 0) console.error(`\nNot measured: ${names(broken)}. What went wrong stands above.`)
process.exit(missed.length + broken.length > 0 ? 1 : 0)
