/*
 * Keeps an in-memory print service that tests steer through its public fields and read back
 * afterwards. The handlers set under security are stored first; connect then asks for the
 * certificate, and print asks for a signature over each job it takes. The outcome lands in jobs or
 * lost, while connects and lookUps count the calls. Closing flips the shared active flag and runs
 * the stored callback, so a client learns of it as from a real connection.
 */
import { createVerify, X509Certificate } from 'node:crypto'
import type { QzConnector, QzPrintItem } from '../qz/connector'

/** Stands in for QZ Tray and its connector: it asks for the certificate and for signatures, and checks them. */
export class FakeQzTray implements QzConnector {
  running = true
  /** How long it takes to open the connection. */
  connectMs = 0
  installed: string[] = ['Till printer']
  defaultPrinter: string | null = 'Till printer'
  /**
   * While set, every print throws this text before the printer is even looked up, so neither jobs
   * nor lost grows.
   */
  failure: string | null = null
  /** Printers that aren't installed, each time that it was given a job for one: it takes such jobs and says nothing. */
  lost: string[] = []

  connects = 0
  lookUps = 0
  jobs: { printer: string; jobName: string; items: QzPrintItem[]; commands: string; signed: boolean }[] = []

  private active = false
  private certificate = ''
  /**
   * Until handlers are set, certificate and signature both come back empty, and jobs are recorded
   * with signed false.
   */
  private askCertificate: (resolve: (certificate: string) => void) => void = (resolve) => resolve('')
  private askSignature: (text: string) => (resolve: (signature: string) => void) => void = () => (resolve) =>
    resolve('')
  private onClosed = () => {}

  /** As when somebody quits it. */
  close(): void {
    this.active = false
    this.onClosed()
  }

  websocket: QzConnector['websocket'] = {
    isActive: () => this.active,
    connect: async () => {
      // Counted before the check of running, so failed attempts show up too.
      this.connects++
      if (!this.running) throw new Error('Unable to establish connection with QZ')
      if (this.connectMs) await new Promise((resolve) => setTimeout(resolve, this.connectMs))
      this.certificate = await new Promise(this.askCertificate)
      // Only now does isActive turn true: a client that looks during the delay or the certificate
      // request still finds no connection.
      this.active = true
    },
    disconnect: async () => this.close(),
    setClosedCallbacks: (callback) => {
      this.onClosed = callback
    },
    setErrorCallbacks: () => {},
  }

  security: QzConnector['security'] = {
    setCertificatePromise: (handler) => {
      this.askCertificate = handler
    },
    setSignatureAlgorithm: () => {},
    setSignaturePromise: (factory) => {
      this.askSignature = factory
    },
  }

  printers: QzConnector['printers'] = {
    find: async () => {
      this.lookUps++
      return this.installed
    },
    getDefault: async () => this.defaultPrinter,
  }

  configs: QzConnector['configs'] = { create: (printer, options) => ({ printer, ...options }) }

  print: QzConnector['print'] = async (config, items) => {
    if (this.failure) throw new Error(this.failure)
    const { printer, jobName } = config as { printer: string; jobName: string }
    if (!this.installed.includes(printer)) return void this.lost.push(printer)
    const signed = await this.isSigned(JSON.stringify(items))
    // Only items in the command format are decoded from base64 and joined; the others stay visible
    // in items alone.
    const commands = items
      .filter(({ format }) => format === 'command')
      .map(({ data }) => atob(data))
      .join('')
    this.jobs.push({ printer, jobName, items, commands, signed })
  }

  private async isSigned(request: string): Promise<boolean> {
    const signature = await new Promise<string>(this.askSignature(request))
    // An empty certificate can't be parsed, so this returns before X509Certificate would throw.
    if (!this.certificate || !signature) return false
    const { publicKey } = new X509Certificate(this.certificate)
    return createVerify('sha512').update(request).verify(publicKey, signature, 'base64')
  }
}
