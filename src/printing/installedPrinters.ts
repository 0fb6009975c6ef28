import { canNativePrint, listSystemPrinters } from '@/core/shell/printBridge'
import { storedJson } from '@/shared/stored'

/*
 * What the system of this device calls its printers. Slips go by the last answer, for each would else wait for a new one.
 */

const KEY = 'tillora.installedPrinters'

let known: readonly string[] | null = null
let asking: Promise<readonly string[]> | null = null

const same = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase()

/** Asks the system, and QZ Tray where there is no shell. Where neither answers, what was known still holds. */
export function findInstalledPrinters(): Promise<readonly string[]> {
  asking ??= ask().finally(() => {
    asking = null
  })
  return asking
}

async function ask(): Promise<readonly string[]> {
  const found = canNativePrint() ? (await listSystemPrinters()).map(({ name }) => name) : await qzPrinters()
  if (found.length > 0) keep(found)
  else known ??= storedJson<string[]>(KEY, [])
  return known!
}

function keep(names: readonly string[]): void {
  known = names
  try {
    localStorage.setItem(KEY, JSON.stringify(names))
  } catch (error) {
    console.warn('[print] the names of the printers could not be kept', error)
  }
}

async function qzPrinters(): Promise<string[]> {
  const { qzTrayService } = await import('./qz/qzTrayService')
  return qzTrayService.discoverPrinters()
}

async function answer(): Promise<readonly string[] | null> {
  if (asking) return asking
  known ??= storedJson<string[] | null>(KEY, null)
  return known
}

export async function isInstalled(name: string): Promise<boolean> {
  const names = (await answer()) ?? (await findInstalledPrinters())
  return names.some((installed) => same(installed, name))
}

/** Only where there was an answer, and the printer wasn't in it. */
export async function isMissing(name: string): Promise<boolean> {
  const names = await answer()
  return Boolean(names?.length) && !names!.some((installed) => same(installed, name))
}
