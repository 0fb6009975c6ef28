import { isAndroidTerminal, isAppleTouchDevice } from '@/core/shell/platform'
import type { BranchPrinter } from '../branchPrinters'
import { systemNameOf } from '../kitchen/slipPrinter'
import type { ChosenPrinter } from '../printerChoice'
import { DEFAULT_PRINTER_PORT } from '../transports/android'
import { type FoundPrinter, hasNativePrinters, type ListedMode, type PrinterMode } from './foundPrinters'

/** What stands in the form of a terminal's printer. */
export interface PrinterForm {
  mode: PrinterMode
  /** As the system knows it. */
  name: string
  ipAddress: string
  port: string
}

type Current = Pick<
  BranchPrinter,
  'connection_type' | 'name' | 'qz_printer_name' | 'ip_address' | 'port' | 'assigned_terminal_id'
>

export const modeOfDevice = (): ListedMode => (hasNativePrinters() ? 'native' : 'qz')

const isOfNetwork = ({ connection_type }: Current) =>
  connection_type === 'network' || connection_type === 'network_ip'

/** Before anybody has touched it. */
export function formOf(current: Current | undefined): PrinterForm {
  const port = String(current?.port || DEFAULT_PRINTER_PORT)
  if (current && isOfNetwork(current)) {
    return { mode: 'network', name: '', ipAddress: current.ip_address ?? '', port }
  }
  // One that the browser prints on has no name that this device knows.
  const name = (current && systemNameOf(current)) ?? ''
  // What the branch has for all tills is no reason not to look for a better one here.
  const usesDialog = current?.assigned_terminal_id ? !name : isAppleTouchDevice()
  const mode = usesDialog && !hasNativePrinters() ? 'dialog' : modeOfDevice()
  return { mode, name, ipAddress: '', port }
}

/** The one that is named, if this device has it, else its usual one. */
export function selectedPrinter(name: string, found: readonly FoundPrinter[]): string {
  if (found.length === 0 || found.some((printer) => printer.name === name)) return name
  return (found.find(({ isDefault }) => isDefault) ?? found[0]!).name
}

/** What is missing, or null. */
export function problemOf({ mode, name, ipAddress }: PrinterForm): string | null {
  if (mode === 'dialog') return null
  if (mode === 'network') return ipAddress ? null : 'Enter the printer IP address'
  return name ? null : 'Pick a printer first'
}

/** Beyond them lies no port. */
const LAST_PORT = 65_535

const portOf = (text: string) =>
  Math.min(LAST_PORT, Math.max(1, Math.trunc(Number(text)) || DEFAULT_PRINTER_PORT))

export function chosenPrinter({ mode, name, ipAddress, port }: PrinterForm): ChosenPrinter {
  if (mode === 'network') {
    return {
      name: `Network ${ipAddress}`,
      connection_type: 'network',
      qz_printer_name: null,
      ip_address: ipAddress,
      port: portOf(port),
    }
  }
  if (mode === 'dialog') return { name: 'Print dialog', connection_type: 'browser', qz_printer_name: null }
  return { name, connection_type: connectionOf(mode, name), qz_printer_name: name }
}

/** By the name that this device's own list has for it. */
export const installedPrinter = (name: string): ChosenPrinter =>
  chosenPrinter({ mode: modeOfDevice(), name, ipAddress: '', port: '' })

function connectionOf(mode: PrinterMode, name: string): ChosenPrinter['connection_type'] {
  if (mode === 'native' && isAndroidTerminal()) {
    if (name.startsWith('usb:')) return 'usb'
    if (name.startsWith('bt:')) return 'bluetooth'
  }
  return 'qz'
}
