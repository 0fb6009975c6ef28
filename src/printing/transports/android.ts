/*
 * Turns a printer's record or a typed address into a target string and sends raw commands to it
 * through the app's bridge. The pattern table decides the transport for both the resolving and the
 * printing side. Resolving gives null where there is no way to the printer, whereas printing
 * throws, and it makes its checks before anything reaches the bridge.
 */
import { getShellBridge, type SystemPrinter } from '@/core/shell/bridge'
import { isAndroidTerminal } from '@/core/shell/platform'
import { escposToBase64 } from '@/core/shell/printBridge'
import { type PrinterRecord, reachOf } from '../printer'

/*
 * The Android terminal app prints on "targets": "tcp:HOST:9100", "bt:PRINTER" or "usb:ID".
 */

/** One message to the app; twenty times the longest receipt with a logo. */
export const MAX_RAW_PAYLOAD_BYTES = 2 * 1024 * 1024
export const MIN_PRINT_TIMEOUT_MS = 1000
export const MAX_PRINT_TIMEOUT_MS = 60_000
export const DEFAULT_PRINT_TIMEOUT_MS = 15_000
export const DEFAULT_PRINTER_PORT = 9100

export type AndroidTransport = 'tcp' | 'bluetooth' | 'usb'

/**
 * The first match wins, so the prefixes must stay ahead of the bare forms: "usb:1234" also fits
 * the fourth pattern, as a host "usb" with port 1234. A bare Bluetooth address has five colons,
 * which the host pattern doesn't allow, so it falls through to the last.
 */
const TRANSPORTS: [RegExp, AndroidTransport][] = [
  [/^(tcp|net):/i, 'tcp'],
  [/^(bt|bluetooth):/i, 'bluetooth'],
  [/^usb:/i, 'usb'],
  [/^[a-z0-9][a-z0-9._-]*(:\d{1,5})?$/i, 'tcp'],
  [/^([0-9a-f]{2}:){5}[0-9a-f]{2}$/i, 'bluetooth'],
]

/**
 * Text that fits no pattern gives null, such as "Till printer" with its space.
 */
export function selectPrinterTransport(target: string): AndroidTransport | null {
  return TRANSPORTS.find(([pattern]) => pattern.test(target.trim()))?.[1] ?? null
}

/**
 * Splits off the port and throws for an address that can't be used. "tcp:till-printer:9101" gives
 * host "till-printer" and port 9101; "[::1]:9101" gives "::1" without its brackets.
 */
export function parseTcpPrinterTarget(target: string): { host: string; port: number } {
  const address = target
    .trim()
    .replace(/^(tcp|net):/i, '')
    .trim()
  const inBrackets = address.startsWith('[')
  const parts = (inBrackets ? /^\[([^\]]*)\](?::(.*))?/ : /^([^:]+):([^:]*)$/).exec(address)
  if (inBrackets && !parts) throw new Error('Printer address is not valid.')
  // With no colon, or more than one, the plain pattern fails and the whole address becomes the
  // host. One without a colon then gets the default port, while one with several is refused below,
  // as IPv6 needs brackets.
  const [, host = '', port] = parts ?? ['', address]
  const name = host.trim()
  if (!name) throw new Error('No printer IP address configured.')
  if (/[\s@/\\]/.test(name) || (!inBrackets && name.includes(':'))) {
    throw new Error('Printer address is not valid.')
  }
  // Only an absent port gets the default: "till-printer:" has an empty one, which portOf refuses.
  return { host: name, port: port === undefined ? DEFAULT_PRINTER_PORT : portOf(port) }
}

function portOf(text: string): number {
  // Number alone would accept "0x50" as 80, so the digits are checked first.
  if (!/^\d+$/.test(text.trim())) throw new Error('Printer port must be a number between 1 and 65535.')
  const port = Number(text)
  if (port < 1 || port > 65_535) throw new Error('Printer port must be between 1 and 65535.')
  return port
}

/** The one form in which the app knows a target. */
export function normalisePrinterTarget(target: string): string {
  const text = target.trim()
  const transport = selectPrinterTransport(text)
  if (!transport) return text
  if (/^(tcp|net|bt|bluetooth|usb):/i.test(text)) {
    return text.replace(/^net:/i, 'tcp:').replace(/^bluetooth:/i, 'bt:')
  }
  if (transport === 'bluetooth') return `bt:${text}`
  // Only bare hosts get here, since USB is recognised by its prefix alone: "till-printer" becomes
  // "tcp:till-printer:9100", and "till-printer:9101" keeps its port.
  return /:\d+$/.test(text) ? `tcp:${text}` : `tcp:${text}:${DEFAULT_PRINTER_PORT}`
}

/** Null for a printer that this device has no way to. */
export function resolveAndroidPrinterTarget(printer: PrinterRecord | null): string | null {
  if (!printer) return null
  const { connection, name, systemName, ipAddress, port } = reachOf(printer)
  if (connection === 'network_ip') {
    if (!ipAddress) return null
    const target = `tcp:${ipAddress}:${port ?? DEFAULT_PRINTER_PORT}`
    // Called for its errors alone: a malformed address throws here instead of passing for a
    // printer without a way to it.
    parseTcpPrinterTarget(target)
    return target
  }
  // A system name that is itself a target goes before the recorded connection. After that,
  // Bluetooth can fall back on the printer's name, but USB needs the system name.
  if (systemName && selectPrinterTransport(systemName)) return normalisePrinterTarget(systemName)
  if (connection === 'bluetooth' && (systemName ?? name)) return `bt:${systemName ?? name}`
  return connection === 'usb' && systemName ? `usb:${systemName}` : null
}

/**
 * Zero, negative, infinite or missing values give the default of 15,000, not the nearest bound;
 * 250 is raised to 1000 and 90,000 cut to 60,000.
 */
export function clampPrintTimeout(ms?: number): number {
  if (!ms || !Number.isFinite(ms) || ms < 0) return DEFAULT_PRINT_TIMEOUT_MS
  return Math.min(Math.max(Math.floor(ms), MIN_PRINT_TIMEOUT_MS), MAX_PRINT_TIMEOUT_MS)
}

export function canAndroidPrint(): boolean {
  return isAndroidTerminal() && typeof getShellBridge()?.printRaw === 'function'
}

export async function listAndroidPrinters(): Promise<SystemPrinter[]> {
  if (!isAndroidTerminal()) return []
  try {
    const reply = await getShellBridge()?.listSystemPrinters?.()
    return (reply?.ok && reply.printers) || []
  } catch {
    // A failing bridge looks the same as one that knows no printers, so callers get a list in
    // either case.
    return []
  }
}

/** Resolves when the app has handed the commands to the printer; throws what it says otherwise. */
export async function androidPrintRaw(
  target: string,
  commands: string,
  options: { timeoutMs?: number } = {},
): Promise<void> {
  if (!canAndroidPrint()) throw new Error('Android native printing is not available on this device.')
  const transport = selectPrinterTransport(target)
  // Stricter than normalisePrinterTarget, which hands unknown text back unchanged.
  if (!transport) {
    throw new Error(
      `Printer "${target}" is not configured correctly. Use tcp:HOST:9100, bt:PRINTER or usb:ID.`,
    )
  }
  if (transport === 'tcp') parseTcpPrinterTarget(target)
  if (!commands) throw new Error('Nothing to print — the receipt payload was empty.')
  if (commands.length > MAX_RAW_PAYLOAD_BYTES) {
    throw new Error(`Print job is too large (limit ${MAX_RAW_PAYLOAD_BYTES / 1024} KB).`)
  }
  const reply = await getShellBridge()!.printRaw!(normalisePrinterTarget(target), escposToBase64(commands), {
    timeoutMs: clampPrintTimeout(options.timeoutMs),
  })
  // No reply at all counts as a failure too, with the general message.
  if (!reply?.ok) throw new Error(reply?.error || 'Print failed on the Android terminal.')
}
