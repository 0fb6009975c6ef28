import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, normalize } from 'node:path'

/*
 * Who may import whom: a file uses its own floor and those below. What is loaded on demand may stand higher, for the file
 * runs without it.
 */

/** From the ground. The longest path that a file begins with decides. */
const FLOORS: Record<string, readonly string[]> = {
  helpers: ['shared'],
  controls: ['ui'],
  core: ['core'],
  'sign-in': ['auth'],
  'cart and sale': ['sale'],
  'what a device is and holds': ['device'],
  'what pages ask of the frame': ['frame'],
  'day end': ['dayend'],
  printing: ['printing'],
  'what a terminal does': ['terminal'],
  'what areas share': ['suppliers'],
  areas: [
    'catalogue',
    'clients',
    'dayend/audit',
    'dayend/hub',
    'dayend/schedule',
    'dayend/wizard',
    'finance',
    'floor',
    'hr',
    'inventory',
    'online',
    'patrons',
    'printing/designer',
    'printing/printers',
    'reports',
    'sales-documents',
  ],
  till: ['customer-screens', 'pos'],
  'back office': ['assistant', 'backoffice', 'main', 'platform-admin', 'site'],
}

/** The types of server functions come in through these, which know what may be asked. */
const BACKEND_TYPES = ['core/serverFunctions', 'patrons/app/appOperations', 'device/terminalProxy']

/** They look into every floor. */
const OUTSIDE = /\.test(-d)?\.tsx?$|^(testing|ui\/gallery)\//

const IMPORT = /^(?:import|export|\}) (?:.* )?from '([^']+)'|^import '([^']+)'/gm

const floors = Object.entries(FLOORS).flatMap(([name, paths], height) =>
  paths.map((path) => ({ name, height, path })),
)

function floorOf(file: string) {
  const own = floors.filter(({ path }) => file === path || file.startsWith(`${path}/`))
  return own.sort((one, other) => other.path.length - one.path.length)[0]
}

function faultOf(from: string, to: string): string | undefined {
  if (to.startsWith('../')) {
    const isBackend = to.startsWith('../backend/')
    return isBackend && !BACKEND_TYPES.includes(from)
      ? `Its types come in through ${BACKEND_TYPES.join(' and ')}.`
      : undefined
  }
  const [own, other] = [floorOf(from), floorOf(to)]
  if (!own || !other) return `${own ? to : from} has no floor yet: give its folder one in scripts/floors.ts.`
  return other.height > own.height ? `"${other.name}" lies above "${own.name}".` : undefined
}

let isSound = true
for (const path of readdirSync('src', { encoding: 'utf8', recursive: true })) {
  if (!/\.tsx?$/.test(path) || OUTSIDE.test(path)) continue
  const from = path.replace(/\.tsx?$/, '')
  for (const [, named, bare] of readFileSync(join('src', path), 'utf8').matchAll(IMPORT)) {
    const target = (named ?? bare)!
    if (!/^(@\/|\.)/.test(target)) continue
    const to = target.startsWith('@/') ? target.slice(2) : normalize(join(dirname(path), target))
    const fault = faultOf(from, to)
    if (!fault) continue
    isSound = false
    console.error(`src/${path} imports ${to}\n  ${fault}`)
  }
}
if (!isSound) process.exit(1)
