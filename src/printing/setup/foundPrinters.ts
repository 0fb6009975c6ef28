import { queryOptions } from '@tanstack/react-query'
import { getShellBridge } from '@/core/shell/bridge'
import { isAndroidTerminal, isElectronDesktop } from '@/core/shell/platform'
import { canNativePrint, listSystemPrinters } from '@/core/shell/printBridge'
import { findInstalledPrinters } from '../installedPrinters'
import { isLoopbackBlocked } from '../qz/loopbackAccess'
import { listAndroidPrinters } from '../transports/android'

/**
 * How this terminal reaches its printer: by the program that it runs in, by QZ Tray, over the network, or by the print
 * dialog of its browser.
 */
export type PrinterMode = 'native' | 'qz' | 'network' | 'dialog'

/** Those that have a list of printers to choose from. */
export type ListedMode = Extract<PrinterMode, 'native' | 'qz'>

export const hasNativePrinters = (): boolean => isAndroidTerminal() || canNativePrint()

export interface FoundPrinter {
  /** As the system knows it. */
  name: string
  /** As people know it. */
  displayName: string
  isDefault: boolean
}

export interface Found {
  printers: readonly FoundPrinter[]
  /** Why there can be none: QZ Tray doesn't run, or the browser keeps the page from it. */
  qz?: 'connected' | 'offline' | 'blocked'
}

export interface NextStep {
  text: string
  /** The dialog that helps with it. */
  needsQz?: true
}

/** Whatever is open on this device shows the same answer. */
export const devicePrinters = (mode: ListedMode) =>
  queryOptions({
    queryKey: ['installed-printers', mode],
    queryFn: () => findPrinters(mode),
  })

/** Looks for the printers that hang on this device. Never fails: what can't be asked knows none. */
export async function findPrinters(mode: ListedMode): Promise<Found> {
  return mode === 'native' ? { printers: await nativePrinters() } : qzPrinters()
}

async function nativePrinters(): Promise<FoundPrinter[]> {
  const isAndroid = isAndroidTerminal()
  const printers = await (isAndroid ? listAndroidPrinters() : listSystemPrinters())
  // Slips go by what is found here.
  if (!isAndroid) void findInstalledPrinters()
  return printers.map(({ name, displayName, isDefault }) => ({
    name,
    displayName: displayName || name,
    isDefault: isDefault === true,
  }))
}

async function qzPrinters(): Promise<Found> {
  // Where the browser still has to ask, the answer comes first: QZ Tray is waited for two seconds only.
  if (await isLoopbackBlocked()) return { qz: 'blocked', printers: [] }
  const { qzTrayService } = await import('../qz/qzTrayService')
  if ((await qzTrayService.askAgain()) !== 'connected') return { qz: 'offline', printers: [] }
  const names = await qzTrayService.discoverPrinters()
  const usual = await qzTrayService.getDefaultPrinter()
  if (!canNativePrint()) void findInstalledPrinters()
  const printers = names.map((name) => ({ name, displayName: name, isDefault: name === usual }))
  return { qz: 'connected', printers }
}

/** Without its permission the Android app names no printers. */
export const requestPrinterPermission = async (): Promise<void> =>
  void (isAndroidTerminal() && (await getShellBridge()?.permissions?.requestPrinter?.()))

/** For whoever stands before a list without a printer. */
export function nextStep({ qz }: Found): NextStep {
  if (qz === 'blocked') {
    return {
      text: 'This browser keeps the page from QZ Tray. Allow "Apps on device" for this site beside its address, then press "Detect printers".',
    }
  }
  if (qz === 'offline') {
    return {
      text: 'QZ Tray is not running on this terminal. Install/start QZ Tray on this PC, then click Detect again.',
      needsQz: true,
    }
  }
  if (qz) {
    return {
      text: 'No printers detected by QZ Tray. Switch the printer on and add it in the settings of this computer, then press "Detect printers".',
    }
  }
  return {
    text: isElectronDesktop()
      ? 'Windows did not return any installed printers. Switch the printer on, add it in the settings of Windows, then press "Refresh Windows printers".'
      : 'No paired Bluetooth or attached USB printer was found. Plug the printer in, or pair it in the settings of Android, then press "Refresh Android printers".',
  }
}
