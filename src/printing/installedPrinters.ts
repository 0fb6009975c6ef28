import { canNativePrint, listSystemPrinters } from '@/core/shell/printBridge'
import { storedJson } from '@/shared/stored'

/*
 * What the system of this device calls its printers. Slips go by the last answer, for each would else wait for a new one.
 */

const KEY = 'tillora.installedPrinters'

let known: readonly string[] | null = null
let asking: Promise<readonly string[]> | null = null

/**
 * Asks the system, or QZ Tray where there is no shell. Gives nothing where neither answers; slips go on by what was known.
 */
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
  return found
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
  return (await qzTrayService.askAgain()) === 'connected' ? qzTrayService.discoverPrinters() : []
}

/** Null on a device that was never asked. */
async function lastAnswer(): Promise<readonly string[] | null> {
  // Somebody has just chosen another printer, or the till has just begun.
  await asking?.catch(() => [])
  known ??= storedJson<string[] | null>(KEY, null)
  return known
}

const knows = (names: readonly string[] | null, name: string) =>
  names?.some((installed) => installed.trim().toLowerCase() === name.trim().toLowerCase()) ?? false

export async function isInstalled(name: string): Promise<boolean> {
  return knows((await lastAnswer()) ?? (await findInstalledPrinters()), name)
}

/** Only where there was an answer, and the printer wasn't in it. */
export async function isMissing(name: string): Promise<boolean> {
  const names = await lastAnswer()
  return Boolean(names?.length) && !knows(names, name)
}
