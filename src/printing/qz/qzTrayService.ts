import { escposToBase64 } from '@/core/shell/printBridge'
import { withTimeout } from '@/shared/withTimeout'
import { loadDownscaledLogo } from '../escpos/scaledLogo'
import { printDebugLog } from '../printDebugLog'
import { sanitizeSensitive } from './cardNumbers'
import { loadQzConnector, type QzConnector, type QzPrintItem } from './connector'
import { ensureOfflineSigningKey } from './offlineSigningKey'
import { QzSigning } from './qzSigning'

export type QzStatus = 'disconnected' | 'connected' | 'not_installed'

const CONNECT_MS = 1800
/** A till without QZ Tray must not wait for it again with every receipt. */
const MISSING_FOR_MS = 15_000
const PRINTER_LIST_MS = 30_000
const VALIDATION_TTL_MS = 60_000

export interface QzPrintOptions {
  /** For a printer that the caller knows to be there. */
  skipValidation?: boolean
  printTimeoutMs?: number
}

const isOnline = () => typeof navigator === 'undefined' || navigator.onLine !== false

/** Initialise, centre, and room above the logo. */
const LOGO_PREAMBLE = '\x1b@\x1ba\x01\n\n'

const rawItem = (commands: string): QzPrintItem => ({
  type: 'raw',
  format: 'command',
  // As text QZ Tray would encode it, and every byte above 0x7F would become two.
  flavor: 'base64',
  data: escposToBase64(commands),
})

/** The page's one client of QZ Tray, the print service on a desktop terminal. */
export class QzTrayService {
  private status: QzStatus = 'disconnected'
  private readonly listeners = new Set<(status: QzStatus) => void>()
  private connecting: Promise<'connected' | 'not_installed'> | null = null
  private unavailableRetryAt = 0
  private cachedPrinters: { names: string[]; at: number } | null = null
  /** Made without a certificate: QZ Tray asks at the terminal for every job. */
  private anonymousConnection = false
  private printChain: Promise<unknown> = Promise.resolve()
  private readonly validatedPrinters = new Map<string, number>()
  private loaded: QzConnector | null = null

  constructor(
    private readonly loadConnector: () => Promise<QzConnector> = loadQzConnector,
    readonly signing = new QzSigning(),
  ) {}

  private async connector(): Promise<QzConnector> {
    this.loaded ??= await this.loadConnector()
    return this.loaded
  }

  getStatus = (): QzStatus => this.status

  setStatus(status: QzStatus): void {
    if (status === this.status) return
    this.status = status
    for (const listener of this.listeners) listener(status)
  }

  /** Gives the function that removes the listener. */
  onStatusChange(listener: (status: QzStatus) => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  private isActive(): boolean {
    return this.loaded?.websocket.isActive() ?? false
  }

  isConnected = (): boolean => this.status === 'connected' && this.isActive()

  /** Never throws. A wait that was given up may still end in a connection, which the next call finds. */
  async connect(timeoutMs = CONNECT_MS): Promise<'connected' | 'not_installed'> {
    const online = isOnline()
    const active = this.isActive()
    printDebugLog.append('qz.connectStart', 'QZ connect requested', {
      online,
      timeoutMs,
      status: this.status,
      active,
    })
    if (active && this.status !== 'connected') {
      return this.connected(
        'qz.activeRecovered',
        'Recovered active QZ websocket after earlier timeout',
        !online,
      )
    }
    if (active) {
      if (!online || !this.anonymousConnection) return 'connected'
      await this.disconnect()
    }
    if (this.status === 'not_installed' && Date.now() < this.unavailableRetryAt) return 'not_installed'
    this.connecting ??= this.open(timeoutMs).finally(() => {
      this.connecting = null
    })
    return this.connecting
  }

  /** For somebody who waits for the answer: he may have started QZ Tray or plugged a printer in just now. */
  askAgain(): Promise<'connected' | 'not_installed'> {
    this.unavailableRetryAt = 0
    this.cachedPrinters = null
    return this.connect()
  }

  private async open(timeoutMs: number): Promise<'connected' | 'not_installed'> {
    this.signing.connectAttemptUsedUnsigned = false
    try {
      const qz = await this.connector()
      this.signing.configureSigning(qz)
      if (!qz.websocket.isActive()) {
        await withTimeout(qz.websocket.connect({ retries: 0, delay: 0 }), timeoutMs, 'qz websocket connect')
      }
      const mode = this.signing.connectAttemptUsedUnsigned ? 'unsigned/anonymous' : 'signed'
      return this.connected('qz.connected', `QZ connected in ${mode} mode`)
    } catch (error) {
      if (this.isActive()) {
        return this.connected('qz.connectedAfterTimeout', 'QZ websocket became active after timeout')
      }
      printDebugLog.append('qz.connectFail', 'QZ Tray connect failed', error, 'error')
      // Without a network the signing may be to blame, so that says nothing about QZ Tray.
      const online = isOnline()
      this.unavailableRetryAt = online ? Date.now() + MISSING_FOR_MS : 0
      this.setStatus(online ? 'not_installed' : 'disconnected')
      return 'not_installed'
    }
  }

  private connected(stage: string, message: string, anonymous = false): 'connected' {
    this.anonymousConnection = anonymous || this.signing.connectAttemptUsedUnsigned
    this.unavailableRetryAt = 0
    printDebugLog.append(stage, message, { online: isOnline() }, this.anonymousConnection ? 'warn' : 'info')
    const { websocket } = this.loaded!
    websocket.setClosedCallbacks(() => this.setStatus('disconnected'))
    websocket.setErrorCallbacks((error) => console.error('QZ Tray websocket error:', error))
    this.setStatus('connected')
    return 'connected'
  }

  async disconnect(): Promise<void> {
    if (this.isActive()) await this.loaded!.websocket.disconnect().catch(() => {})
    this.anonymousConnection = false
    this.setStatus('disconnected')
  }

  /** Gives way to a signed connection once the terminal is online again. */
  async renewWhenOnline(): Promise<void> {
    if (this.anonymousConnection) await this.disconnect()
    await this.signing.fetchCertificate()
    await ensureOfflineSigningKey()
    await this.connect(2500)
  }

  /** The names of the printers that the system knows; none when QZ Tray can't be asked. Never throws. */
  async discoverPrinters(): Promise<string[]> {
    if (this.cachedPrinters && Date.now() - this.cachedPrinters.at < PRINTER_LIST_MS) {
      return this.cachedPrinters.names
    }
    if (!this.isConnected() && (await this.connect()) !== 'connected') return []
    const { printers } = await this.connector()
    const ask = async (question: () => Promise<unknown>, ms: number, label: string) => {
      try {
        const answer = await withTimeout(question(), ms, label)
        return [answer].flat().filter((name): name is string => typeof name === 'string' && name !== '')
      } catch (error) {
        console.warn(`[QZ] ${label} failed:`, error)
        return []
      }
    }
    let names = await ask(() => printers.find(), 2500, 'qz printers.find')
    if (!names.length) names = await ask(() => printers.getDefault(), 2000, 'qz printers.getDefault')
    if (names.length) this.cachedPrinters = { names, at: Date.now() }
    return names
  }

  /** Throws for a printer that isn't installed: QZ Tray itself takes such a job and loses it. */
  async validatePrinter(name: string): Promise<void> {
    const normalised = (text: string) => text.trim().toLowerCase()
    const foundAt = this.validatedPrinters.get(normalised(name))
    if (foundAt !== undefined && Date.now() - foundAt < VALIDATION_TTL_MS) return
    const names = await this.discoverPrinters()
    if (!names.some((known) => normalised(known) === normalised(name))) {
      throw new Error(
        `QZ Tray cannot find a printer named "${name}" on this terminal. Available printers: ${names.join(', ') || '(none)'}.`,
      )
    }
    this.validatedPrinters.set(normalised(name), Date.now())
  }

  async getDefaultPrinter(timeoutMs = 2000): Promise<string | null> {
    if (!this.isConnected()) return null
    try {
      const name = await withTimeout(this.loaded!.printers.getDefault(), timeoutMs, 'qz printers.getDefault')
      return typeof name === 'string' && name ? name : null
    } catch {
      return null
    }
  }

  /** Printers mix up jobs that arrive together, so each waits for the one before, whatever became of that. */
  enqueuePrintJob<Result>(name: string, job: () => Promise<Result>): Promise<Result> {
    const result = this.printChain.then(async () => {
      printDebugLog.append('qz.queueStart', `QZ print job starting: ${name}`)
      try {
        return await job()
      } finally {
        printDebugLog.append('qz.queueDone', `QZ print job finished: ${name}`)
      }
    })
    this.printChain = result.catch(() => {})
    return result
  }

  private async ready(printer: string, skipValidation = false): Promise<QzConnector> {
    if (!this.isConnected() && (await this.connect()) !== 'connected') {
      throw new Error('QZ Tray is not connected')
    }
    if (!skipValidation) await this.validatePrinter(printer)
    return this.connector()
  }

  printRaw(
    printer: string,
    commands: string,
    jobName = 'Tillora Receipt',
    { skipValidation, printTimeoutMs = 3500 }: QzPrintOptions = {},
  ): Promise<void> {
    return this.enqueuePrintJob(jobName, async () => {
      printDebugLog.append('qz.printRawStart', `QZ raw print requested: ${jobName}`, {
        printerName: printer,
        bytes: commands.length,
        skipValidation,
        timeoutMs: printTimeoutMs,
      })
      const qz = await this.ready(printer, skipValidation)
      const items = [rawItem(sanitizeSensitive(commands))]
      await withTimeout(
        qz.print(qz.configs.create(printer, { jobName }), items),
        printTimeoutMs,
        'qz raw print',
      )
      printDebugLog.append('qz.printRawOk', `QZ raw print handed to ${printer}`, { jobName })
    })
  }

  printRawWithImage(
    printer: string,
    imageUrl: string,
    commands: string,
    jobName = 'Tillora Receipt',
    maxWidth = 384,
    { skipValidation, printTimeoutMs = 5000 }: QzPrintOptions = {},
  ): Promise<void> {
    return this.enqueuePrintJob(jobName, async () => {
      const qz = await this.ready(printer, skipValidation)
      const logo = await loadDownscaledLogo(imageUrl, maxWidth).catch((error) => {
        console.warn('[QZ] Logo downscale failed, sending original:', error)
        return imageUrl
      })
      const items: QzPrintItem[] = [
        rawItem(LOGO_PREAMBLE),
        {
          type: 'raw',
          format: 'image',
          ...(logo.startsWith('data:')
            ? { flavor: 'base64', data: logo.slice(logo.indexOf(',') + 1) }
            : { flavor: 'file', data: logo }),
          options: { language: 'ESCPOS', dotDensity: 'double' },
        },
        rawItem(sanitizeSensitive(commands)),
      ]
      await withTimeout(
        qz.print(qz.configs.create(printer, { jobName }), items),
        printTimeoutMs,
        'qz image print',
      )
    })
  }

  async printHtml(printer: string, html: string, jobName = 'Tillora Document'): Promise<void> {
    const qz = await this.ready(printer)
    const page = { type: 'pixel', format: 'html', flavor: 'plain', data: sanitizeSensitive(html) } as const
    await withTimeout(qz.print(qz.configs.create(printer, { jobName }), [page]), 5000, 'qz html print')
  }

  /** Prints what starts like a page as a page, and everything else as printer commands. */
  print(printer: string, content: string | object, jobName?: string): Promise<void> {
    const text = typeof content === 'string' ? content : JSON.stringify(content)
    return text.trimStart().startsWith('<')
      ? this.printHtml(printer, text, jobName)
      : this.printRaw(printer, text, jobName)
  }
}

export const qzTrayService = new QzTrayService()

if (typeof window !== 'undefined') {
  void ensureOfflineSigningKey()
  // A slow answer would else use up the time that the day's first receipt has for connecting.
  if (isOnline()) void qzTrayService.signing.fetchCertificate()
  window.addEventListener('online', () => void qzTrayService.renewWhenOnline())
}
