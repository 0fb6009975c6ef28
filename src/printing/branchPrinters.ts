import { logTerminalActivity } from '@/core/activityLog/activityLog'
import type { Row } from '@/core/writes'

export type BranchPrinter = Row<'branch_printers'>

type Typed = Pick<BranchPrinter, 'printer_type'>

export const isSlipPrinter = ({ printer_type }: Typed) =>
  ['thermal_slip', 'slip', 'receipt'].includes(printer_type ?? '')

export const isKitchenPrinter = ({ printer_type }: Typed) => ['kitchen', 'bar'].includes(printer_type ?? '')

/*
 * The branch's printers on the device: slips must find one while the backend can't be asked.
 */
const ALL_PRINTERS = 'tillora.branchPrinters.'
const KITCHEN_PRINTERS = 'tillora.kitchenPrinters.'

function store(prefix: string, branchId: string, printers: readonly BranchPrinter[]): void {
  try {
    const cached_at = new Date().toISOString()
    localStorage.setItem(prefix + branchId, JSON.stringify({ cached_at, printers }))
  } catch (error) {
    logTerminalActivity('print', 'Printers could not be kept on this device', error, 'warn')
  }
}

function load(key: string): BranchPrinter[] {
  try {
    const { printers } = JSON.parse(localStorage.getItem(key) ?? '{}')
    return Array.isArray(printers) ? printers : []
  } catch {
    return []
  }
}

const listeners = new Set<() => void>()

/** Calls the listener whenever the device has learnt of the branch's printers. Returns what ends it. */
export function onBranchPrinters(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** The branch's active printers of all kinds. */
export function cacheBranchPrinters(branchId: string, printers: readonly BranchPrinter[]): void {
  store(ALL_PRINTERS, branchId, printers)
  cacheKitchenPrinters(branchId, printers.filter(isKitchenPrinter))
  for (const listener of listeners) listener()
}

export const cacheKitchenPrinters = (branchId: string, printers: readonly BranchPrinter[]) =>
  store(KITCHEN_PRINTERS, branchId, printers)

export const loadCachedBranchPrinters = (branchId: string) => load(ALL_PRINTERS + branchId)

export const loadCachedKitchenPrinters = (branchId: string) => load(KITCHEN_PRINTERS + branchId)

/** Jobs in the print queue name their printer only, whichever branch it stands in. */
export function loadCachedBranchPrinterById(printerId: string): BranchPrinter | null {
  for (let at = 0; at < localStorage.length; at++) {
    const key = localStorage.key(at)
    if (!key?.startsWith(ALL_PRINTERS)) continue
    const printer = load(key).find(({ id }) => id === printerId)
    if (printer) return { ...printer, branch_id: key.slice(ALL_PRINTERS.length) }
  }
  return null
}
