import { getShellBridge, type PrintOptions, type SystemPrinter } from './bridge'
import { isElectronDesktop } from './platform'

export function canNativePrint(): boolean {
  return isElectronDesktop() && typeof getShellBridge()?.printRaw === 'function'
}

/** The printers that Windows knows; none wherever there is no shell to ask. */
export async function listSystemPrinters(): Promise<SystemPrinter[]> {
  if (!isElectronDesktop()) return []
  try {
    const reply = await getShellBridge()?.listSystemPrinters?.()
    return (reply?.ok && reply.printers) || []
  } catch {
    return []
  }
}

/** Sends a printer's own commands, one character a byte, through the spooler of Windows. */
export async function nativePrintRaw(
  printer: string,
  commands: string,
  options?: PrintOptions,
): Promise<void> {
  if (!canNativePrint()) throw new Error('Native printing not available')
  const reply = await getShellBridge()!.printRaw!(printer, escposToBase64(commands), options)
  if (!reply?.ok) throw new Error(reply?.error || 'Native print failed')
}

/** Printers read bytes: of a character beyond them only the low eight bits count. */
export function escposToBase64(commands: string): string {
  return btoa(
    commands.replace(/[^\0-\xff]/g, (character) => String.fromCharCode(character.charCodeAt(0) & 0xff)),
  )
}

export const HARDWARE_TEST_PRINT = [
  '\x1b@\x1ba\x01TILLORA POS TERMINAL\n',
  'HARDWARE TEST PRINT\n\n',
  '\x1ba\x00IF YOU CAN READ THIS THE\n',
  'PRINTER IS CORRECTLY WIRED.\n\n\n',
  '\x1dV\x00',
].join('')
