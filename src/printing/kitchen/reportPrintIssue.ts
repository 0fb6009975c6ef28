import { notify } from '@/ui/toast'
import { lastNumberSegment } from '../escpos/lines'

export interface PrintIssue {
  /** "Printer: what is wrong with it". */
  problem: string
  /** Numbers of the orders that it kept from the kitchen, where they are known. */
  orders: readonly string[]
}

/** What the notice says until somebody closes it, as orders by their problem. */
const unread = new Map<string, Set<string>>()

/**
 * Tells the till that slips didn't come out. It stays until somebody closes it, and what comes meanwhile is added:
 * nobody cooks what the kitchen doesn't know of.
 */
export function reportPrintIssue(issues: readonly PrintIssue[]): void {
  for (const { problem, orders } of issues) {
    const known = unread.get(problem) ?? new Set()
    for (const order of orders) known.add(lastNumberSegment(order))
    unread.set(problem, known)
  }
  const printers = new Set([...unread.keys()].map((problem) => problem.split(': ')[0]))
  notify.warning(`Kitchen print issue on ${printers.size} printer(s)`, {
    id: 'kitchen-print-issue',
    description: [...unread].map(([problem, orders]) => describe(problem, [...orders])).join('\n'),
    classNames: { description: 'whitespace-pre-line' },
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
    onDismiss: () => unread.clear(),
  })
}

function describe(problem: string, orders: readonly string[]): string {
  if (orders.length === 0) return problem
  return `${orders.length === 1 ? 'Order' : 'Orders'} ${orders.join(', ')} — ${problem}`
}
