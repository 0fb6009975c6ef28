import { fork } from 'node:child_process'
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

/** The longest takes five minutes where much else runs. */
const PART_LIMIT_MS = 10 * 60_000

const write = (value: number) => value.toFixed(value < 10 ? 1 : 0)

const reached = ({ value, floor }: Figure) => (floor === undefined ? value : value / floor)
const isMissed = (figure: Figure) => figure.aim !== undefined && reached(figure) > figure.aim

function describe(figure: Figure): string {
  const { what, value, unit, floor, aim } = figure
  const beside = floor === undefined ? '' : `floor ${write(floor)} ${unit}, times ${write(reached(figure))}`
  const verdict = aim === undefined ? '' : `aim ${aim}${isMissed(figure) ? ': MISSED' : ''}`
  return `  ${what.padEnd(78)} ${`${write(value)} ${unit}`.padStart(10)}  ${beside.padEnd(30)} ${verdict}`.trimEnd()
}

const list = (name: string, figures: readonly Figure[]) => ['', name, ...figures.map(describe)].join('\n')

/** Marks a process that tells its figures to the run that started it. */
const TELLS = '--tells'

interface Part {
  name: string
  /** Undefined where something went wrong. */
  figures?: Figure[]
}

/** In a process of its own: one that breaks, hangs or leaves something running is no matter to the others. */
function measureApart(name: string): Promise<Part> {
  const part: Part = { name }
  const child = fork(fileURLToPath(import.meta.url), [TELLS, name], {
    timeout: PART_LIMIT_MS,
    killSignal: 'SIGKILL',
  })
  child.on('message', (figures: Figure[]) => {
    part.figures = figures
  })
  return new Promise((resolve) => child.on('exit', () => resolve(part)))
}

/** What isn't as it should be stands first: among so many lines nobody finds it. */
function report(parts: readonly Part[]): boolean {
  const missed = parts.flatMap(({ name, figures = [] }) => {
    const beyond = figures.filter(isMissed)
    return beyond.length > 0 ? [list(name, beyond)] : []
  })
  const broken = parts.filter(({ figures }) => !figures).map(({ name }) => name)
  if (missed.length > 0) console.log(`\nBEYOND AN AIM${missed.join('')}`)
  if (broken.length > 0) console.log(`\nNOT MEASURED: ${broken.join(', ')}. What went wrong stands above.`)
  console.log(
    `\nALL FIGURES${parts.map(({ name, figures }) => (figures ? list(name, figures) : '')).join('')}`,
  )
  return missed.length + broken.length === 0
}

const isPart = process.argv[2] === TELLS
const wanted = process.argv.slice(isPart ? 3 : 2).join(' ')
const chosen = Object.keys(MEASURES).filter((name) => name.startsWith(wanted))
if (chosen.length === 0) {
  console.error(`No such figures: ${wanted}. There are: ${Object.keys(MEASURES).join(', ')}.`)
  process.exit(1)
}
if (chosen.length === 1) {
  const figures = await MEASURES[chosen[0]!]!()
  if (isPart) process.send!(figures, () => process.exit())
  else {
    console.log(list(chosen[0]!, figures))
    process.exit(figures.some(isMissed) ? 1 : 0)
  }
} else {
  const parts: Part[] = []
  for (const name of chosen) {
    const start = performance.now()
    process.stdout.write(`${name} ... `)
    parts.push(await measureApart(name))
    console.log(`${write((performance.now() - start) / 1000)} s`)
  }
  process.exit(report(parts) ? 0 : 1)
}
