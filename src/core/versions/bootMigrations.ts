import { getClientKind } from '../shell/platform'

const VERSION_KEY = 'tillora.appDataVersion'

interface BootMigration {
  to: number
  name: string
  run: () => void
}

/** One entry that a full device can't take must not keep the others back. */
function eachStored(prefix: string, change: (key: string, value: string) => void): void {
  for (const key of Object.keys(localStorage).filter((name) => name.startsWith(prefix))) {
    try {
      change(key, localStorage.getItem(key) ?? '')
    } catch (error) {
      console.warn(`[BootMigrations] ${key} stays as it was:`, error)
    }
  }
}

/** Changes of what a till keeps in its browser. A step stays for good: some till was switched off for a year. */
const BOOT_MIGRATIONS: BootMigration[] = [
  {
    to: 15,
    name: 'rename legacy receipt printer cache keys',
    run() {
      eachStored('receiptPrinter.', (key, value) => {
        if (value) localStorage.setItem(`pos.${key}`, value)
        localStorage.removeItem(key)
      })
    },
  },
  {
    to: 28,
    name: 'invalidate stale offline session cache (pre-rememberOpenCashSession)',
    run: () => localStorage.removeItem('pos.openCashSession.cache'),
  },
  {
    to: 30,
    name: 'split printer cache keys by client kind (desktop vs web)',
    run() {
      eachStored('pos.receiptPrinter.', (key, value) => {
        if (!value || /\.(desktop|web)$/.test(key)) return
        const ownKey = `${key}.${getClientKind()}`
        if (localStorage.getItem(ownKey) === null) localStorage.setItem(ownKey, value)
      })
    },
  },
]

const LATEST = Math.max(...BOOT_MIGRATIONS.map(({ to }) => to))

function storedVersion(): number {
  try {
    return Number(localStorage.getItem(VERSION_KEY)) || 0
  } catch {
    return 0
  }
}

export async function runBootMigrations(): Promise<{ from: number; to: number; ran: string[] }> {
  const from = storedVersion()
  const ran: string[] = []
  for (const { to, name, run } of BOOT_MIGRATIONS) {
    if (to <= from) continue
    console.info(`[BootMigrations] running v${to}: ${name}`)
    try {
      run()
      ran.push(`v${to}:${name}`)
    } catch (error) {
      console.warn(`[BootMigrations] step v${to} failed:`, error)
    }
  }
  // A device that has already run a newer release keeps that release's number, or its steps would run twice.
  if (from < LATEST) rememberVersion()
  return { from, to: LATEST, ran }
}

function rememberVersion(): void {
  try {
    localStorage.setItem(VERSION_KEY, String(LATEST))
  } catch {
    // The steps can be repeated, and will be at the next start.
  }
}
