import { isAndroidTerminal } from '@/core/shell/platform'
import { canNativePrint, nativePrintRaw } from '@/core/shell/printBridge'
import { withTimeout } from '@/shared/withTimeout'
import { isMissing } from '../installedPrinters'
import { printDebugLog } from '../printDebugLog'
import { type PrinterRecord, reachOf } from '../printer'
import { androidPrintRaw, resolveAndroidPrinterTarget } from './android'

/*
 * The one way in which bytes reach a printer. An Android terminal prints through its app or not at all; everywhere
 * else the roads are tried in the order that the kind of print names, and the first that takes the bytes ends it.
 */

export type DesktopRoad = 'network' | 'windows' | 'qz'
export type Road = 'android' | DesktopRoad

/** Limits, order and words of one kind of print: receipts, drawer kicks, kitchen slips. */
export interface PrintKind {
  /** As it stands in messages: "receipt". */
  what: string
  order: readonly DesktopRoad[]
  android: { timeoutMs: number; noPrinter: string }
  /** `waitMs` gives up waiting; the printer itself goes on until `timeoutMs`. */
  network: { timeoutMs?: number; waitMs?: number }
  windows: { timeoutMs: number }
  qz: QzRoad
}

export interface QzRoad {
  /** QZ Tray is asked for printers it knows. Without this it is asked whatever the printer says. */
  onlyFor?: (printer: PrinterRecord | null) => boolean
  connectMs?: number
  defaultPrinterMs?: number
  printMs?: number
  /** Of a print with the logo in front; without it QZ Tray prints none. */
  logoMs?: number
  /** Gives up waiting for the whole print. */
  waitMs?: number
  /** Asks QZ Tray each time whether it knows the printer, for it would take the job and lose it. Others go by its last answer. */
  checkPrinter?: boolean
  notRunning: string | ((status: string) => string)
  noPrinter: string
}

export interface PrintJob {
  /** One character for each byte. */
  commands: string
  /** As the printer's queue shows it. */
  jobName: string
  /** As the log names it: "Copy 1/2". */
  label?: string
  logoUrl?: string | null
}

export class NotPrintedError extends Error {
  override readonly name = 'NotPrintedError'

  constructor(readonly failures: ReadonlyMap<DesktopRoad, Error>) {
    // "Paper out" is worth more than that QZ Tray, which was tried next, isn't there.
    const messages = [...failures.values()].map(({ message }) => message).filter(Boolean)
    super(messages.join(' — ') || 'No way to this printer from this terminal.')
  }
}

/** In dots: what the narrow paper holds. */
export const LOGO_WIDTH = 384

/** Gives the road that the bytes took. Throws the app's own error on Android, and a `NotPrintedError` elsewhere. */
export async function sendToPrinter(
  printer: PrinterRecord | null,
  job: PrintJob,
  kind: PrintKind,
): Promise<Road> {
  if (isAndroidTerminal()) {
    await throughAndroid(printer, job, kind)
    return 'android'
  }
  const failures = new Map<DesktopRoad, Error>()
  for (const road of kind.order) {
    try {
      if (await ROADS[road](printer, job, kind)) return road
    } catch (error) {
      failures.set(road, error instanceof Error ? error : new Error(String(error)))
    }
  }
  throw new NotPrintedError(failures)
}

const labelOf = ({ label, jobName }: PrintJob) => label ?? jobName

async function throughAndroid(printer: PrinterRecord | null, job: PrintJob, kind: PrintKind): Promise<void> {
  try {
    const target = resolveAndroidPrinterTarget(printer)
    if (!target) throw new Error(kind.android.noPrinter)
    const commands = await withLogo(job, 'android', 'Android logo raster')
    await androidPrintRaw(target, commands, kind.android)
    printDebugLog.append('android.ok', `${labelOf(job)} sent through Android native printer`, { target })
  } catch (error) {
    printDebugLog.append('android.fail', `Android ${kind.what} print failed`, error, 'error')
    throw error
  }
}

/** The logo must never cost the print itself. */
async function withLogo({ logoUrl, commands }: PrintJob, road: string, what: string): Promise<string> {
  if (!logoUrl) return commands
  const { buildEscposLogoRaster } = await import('../escpos/escposRaster')
  const raster = await buildEscposLogoRaster(logoUrl, LOGO_WIDTH)
  if (raster) printDebugLog.append(`${road}.logoOk`, `${what} prepended to ${road} print`)
  else printDebugLog.append(`${road}.logoFail`, `${what} failed — printing without logo`, undefined, 'warn')
  return raster + commands
}

/** False where there is no such road to this printer; a road that fails throws. */
type TakeRoad = (printer: PrinterRecord | null, job: PrintJob, kind: PrintKind) => Promise<boolean>

const throughNetwork: TakeRoad = async (printer, job, { what, network }) => {
  const { connection, ipAddress } = reachOf(printer ?? {})
  if (connection !== 'network_ip' || !ipAddress) return false
  printDebugLog.append('network.try', `Attempting network printer ${ipAddress}`)
  try {
    const { sendToEpsonEpos } = await import('./networkPrinter')
    const commands = await withLogo(job, 'network', 'Logo raster')
    const printed = sendToEpsonEpos({ ipAddress, timeout: network.timeoutMs }, commands)
    await (network.waitMs ? withTimeout(printed, network.waitMs, `network ${what} print`) : printed)
  } catch (error) {
    printDebugLog.append('network.fail', 'Network printer failed', error, 'warn')
    throw error
  }
  printDebugLog.append('network.ok', `${labelOf(job)} sent via network printer`)
  return true
}

const throughWindows: TakeRoad = async (printer, job, { windows }) => {
  const { systemName } = reachOf(printer ?? {})
  if (!systemName || !canNativePrint()) return false
  const bytes = job.commands.length
  printDebugLog.append('native.try', `Attempting native Windows raw print to ${systemName}`, { bytes })
  try {
    await nativePrintRaw(systemName, await withLogo(job, 'native', 'Logo raster'), windows)
  } catch (error) {
    printDebugLog.append('native.fail', 'Native raw print failed, falling back to QZ', error, 'warn')
    throw error
  }
  printDebugLog.append('native.ok', `${labelOf(job)} sent via native Windows spooler`)
  return true
}

const throughQz: TakeRoad = async (printer, job, { qz, what }) => {
  const wanted = qz.onlyFor?.(printer) ?? true
  printDebugLog.append('qz.decision', wanted ? 'Will attempt QZ Tray' : 'Skipping QZ Tray', {
    connection: reachOf(printer ?? {}).connection,
    hasConfig: printer !== null,
  })
  if (!wanted) return false
  try {
    const { qzTrayService } = await import('../qz/qzTrayService')
    const name = await qzPrinter(qzTrayService, printer, qz)
    const printed = printThroughQz(qzTrayService, name, job, qz)
    await (qz.waitMs ? withTimeout(printed, qz.waitMs, `${what} qz print`) : printed)
  } catch (error) {
    printDebugLog.append('qz.fail', 'QZ Tray pipeline threw', error, 'error')
    throw error
  }
  return true
}

type QzTray = typeof import('../qz/qzTrayService')['qzTrayService']

async function qzPrinter(service: QzTray, printer: PrinterRecord | null, qz: QzRoad): Promise<string> {
  const isConnected = service.isConnected()
  const found = isConnected ? 'QZ already connected' : 'QZ not yet connected — probing'
  printDebugLog.append('qz.connectCheck', found)
  if (!isConnected) {
    const status = await service.connect(qz.connectMs)
    const level = status === 'connected' ? 'info' : 'warn'
    printDebugLog.append('qz.connectResult', `connect() returned: ${status}`, undefined, level)
    if (status !== 'connected') {
      throw new Error(typeof qz.notRunning === 'string' ? qz.notRunning : qz.notRunning(status))
    }
  }
  const configured = reachOf(printer ?? {}).systemName
  const name = configured ?? (await service.getDefaultPrinter(qz.defaultPrinterMs))
  if (!name) {
    printDebugLog.append('qz.printerResolved', 'No printer resolved', undefined, 'warn')
    throw new Error(qz.noPrinter)
  }
  const source = configured ? 'config' : 'osDefault'
  printDebugLog.append('qz.printerResolved', `Printer = ${name}`, { source })
  return name
}

async function printThroughQz(service: QzTray, name: string, job: PrintJob, qz: QzRoad): Promise<void> {
  const { commands, jobName, logoUrl } = job
  const skipValidation = !qz.checkPrinter && !(await isMissing(name))
  if (logoUrl && qz.logoMs) {
    printDebugLog.append('qz.logoTry', 'Attempting print with logo image')
    try {
      const limits = { skipValidation, printTimeoutMs: qz.logoMs }
      await service.printRawWithImage(name, logoUrl, commands, jobName, LOGO_WIDTH, limits)
      printDebugLog.append('qz.logoOk', `${labelOf(job)} + logo sent`)
      return
    } catch (error) {
      printDebugLog.append('qz.logoFail', 'Logo print failed, retrying without logo', error, 'warn')
    }
  }
  printDebugLog.append('qz.rawTry', `Sending raw ESC/POS to ${name}`, { bytes: commands.length })
  await service.printRaw(name, commands, jobName, { skipValidation, printTimeoutMs: qz.printMs })
  printDebugLog.append('qz.rawOk', `${labelOf(job)} sent via QZ Tray`)
}

const ROADS: Record<DesktopRoad, TakeRoad> = {
  network: throughNetwork,
  windows: throughWindows,
  qz: throughQz,
}
