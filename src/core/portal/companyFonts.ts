import { SHELL_CACHE } from '../serviceWorker/applicationCache'
import { rareLettersOf } from './themePaint'

/** In the application's own build: tills go on without a network, and pages load no fonts from elsewhere. */
const FILES = import.meta.glob<string>(
  [
    '/node_modules/@fontsource-variable/*/files/*-latin{,-ext}-wght-normal.woff2',
    '/node_modules/@fontsource/*/files/*-latin{,-ext}-{400,500,600,700}-normal.woff2',
  ],
  { query: '?url', import: 'default', eager: true },
)

/** The maker has given it a new name. */
const RENAMED: Record<string, string> = { 'Source Sans Pro': 'source-sans-3' }

const packageOf = (font: string) => RENAMED[font] ?? font.toLowerCase().replaceAll(' ', '-')

const loaded = new Set<string>()

/** Makes a font known to the page, which fetches a file of it once there is text to write with it. */
export function loadFont(font: string): void {
  if (loaded.has(font)) return
  loaded.add(font)
  const start = `/${packageOf(font)}/files/`
  for (const [path, address] of Object.entries(FILES)) {
    if (!path.includes(start)) continue
    const weight = /-(\d+)-normal/.exec(path)?.[1] ?? '100 900'
    const family = path.includes('-latin-ext-') ? rareLettersOf(font) : font
    document.fonts.add(new FontFace(family, `url(${address})`, { weight, display: 'swap' }))
    keep(address).catch((error) => console.warn('[Fonts] Not kept for a start without a network:', error))
  }
}

/** The worker keeps no fonts ahead, for a company shows two of ten, and it may not have stood yet when they were loaded. */
async function keep(address: string): Promise<void> {
  if (import.meta.env.DEV || !('caches' in window)) return
  const cache = await caches.open(SHELL_CACHE)
  if (!(await cache.match(address))) await cache.add(address)
}
