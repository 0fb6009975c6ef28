import type { ActionFields, ActionReply } from '@/device/terminalProxy'

export type ReceivableLine = ActionReply<'read_goods_draft'>['lines'][number]

/** What tells goods of a line apart: the serial number of each unit, or the batch. */
export interface Captured {
  serials: readonly string[]
  batchNumber: string
  expiry: string
}

/** What stands in the way of receiving, as a message says it. */
interface CaptureProblem {
  title: string
  text: string
}

/** By the line's id. */
export type Captures = Readonly<Record<string, Captured>>

export const NOTHING_CAPTURED: Captured = { serials: [], batchNumber: '', expiry: '' }

/** Serials are scanned one by one, and nobody wants to do that twice. */
export const hasCaptured = (captures: Captures) =>
  Object.values(captures).some(({ serials, batchNumber }) => serials.length > 0 || batchNumber.trim() !== '')

/** Free goods lie on the shelf like the others. */
const unitsOf = ({ quantity_received, free_qty }: Pick<ReceivableLine, 'quantity_received' | 'free_qty'>) =>
  quantity_received + free_qty

export const serialsWanted = (line: Parameters<typeof unitsOf>[0]) => Math.floor(Math.abs(unitsOf(line)))

export const isTracked = ({ tracking_mode }: Pick<ReceivableLine, 'tracking_mode'>) =>
  tracking_mode === 'serial' || tracking_mode === 'batch'

const same = (serial: string) => serial.trim().toLowerCase()

/** How many entries repeat an earlier one, however they are written. */
export const repeatedSerials = (serials: readonly string[]) =>
  serials.length - new Set(serials.map(same)).size

/** The first thing that is missing before a delivery can be received, in words. The backend looks again. */
export function captureProblem(lines: readonly ReceivableLine[], captures: Captures): CaptureProblem | null {
  if (lines.length === 0) {
    return {
      title: 'Cannot receive',
      text: 'Add at least one line linked to a product with Qty Recv > 0 before marking Received.',
    }
  }
  for (const line of lines) {
    const { serials, batchNumber } = captures[line.id] ?? NOTHING_CAPTURED
    const name = `Line "${line.product_name ?? 'Item'}"`
    if (line.tracking_mode === 'serial') {
      const wanted = serialsWanted(line)
      if (serials.length !== wanted) {
        return {
          title: 'Serial numbers required',
          text: `${name} needs ${wanted} serial number${wanted === 1 ? '' : 's'} (captured ${serials.length}).`,
        }
      }
      if (repeatedSerials(serials) > 0) {
        return { title: 'Duplicate serials', text: `${name} has duplicate serial numbers.` }
      }
    } else if (line.tracking_mode === 'batch' && unitsOf(line) > 0 && !batchNumber.trim()) {
      return { title: 'Batch number required', text: `${name} needs a batch number.` }
    }
  }
  const all = lines
    .filter(({ tracking_mode }) => tracking_mode === 'serial')
    .flatMap(({ id }) => captures[id]?.serials ?? [])
  return repeatedSerials(all) > 0
    ? { title: 'Duplicate serials', text: 'The same serial number appears on more than one line.' }
    : null
}

/** Goods that are told apart are received where somebody can say which have come. */
export function uncapturedProblem(lines: readonly ReceivableLine[]): CaptureProblem | null {
  const line = lines.find(isTracked)
  return line
    ? {
        title: 'Traceability capture required',
        text: `Line "${line.product_name ?? 'item'}" is ${line.tracking_mode}-tracked. Open the GRV to capture ${line.tracking_mode === 'serial' ? 'serial numbers' : 'batch and expiry'} before receiving.`,
      }
    : null
}

/** As the backend takes it. */
export const capturedForReceipt = (
  lines: readonly ReceivableLine[],
  captures: Captures,
): ActionFields<'receive_goods'>['captured'] =>
  lines.filter(isTracked).map(({ id }) => {
    const { serials, batchNumber, expiry } = captures[id] ?? NOTHING_CAPTURED
    return { lineId: id, serials: [...serials], batchNumber, expiry: expiry || null }
  })
