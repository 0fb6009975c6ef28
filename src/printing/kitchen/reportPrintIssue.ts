import { viewLogAction } from '@/terminal/activityLog/viewLog'
import { notify } from '@/ui/toast'
import { lastNumberSegment } from '../escpos/lines'

/** What the notice says until somebody closes it, as orders by their problem. */
const unread = new Map<string, Set<string>>()

/**
 * Tells the till that slips of these orders didn't come out, each problem as "Printer: what is wrong with it". It stays
 * until somebody closes it, and what comes meanwhile is added: nobody cooks what the kitchen doesn't know of.
 */
export function reportPrintIssue(
  problems: readonly string[],
  ...orderNumbers: (string | null | undefined)[]
): void {
  for (const problem of problems) {
    const known = unread.get(problem) ?? new Set()
    for (const number of orderNumbers) if (number) known.add(lastNumberSegment(number))
    unread.set(problem, known)
  }
  const printers = new Set([...unread.keys()].map((problem) => problem.split(': ')[0]))
  notify.warning(`Kitchen print issue on ${printers.size} printer(s)`, {
    id: 'kitchen-print-issue',
    description: [...unread].map(([problem, orders]) => describe(problem, [...orders])).join('\n'),
    classNames: { description: 'whitespace-pre-line' },
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
    action: viewLogAction(),
    onDismiss: () => unread.clear(),
  })
}

function describe(problem: string, orders: readonly string[]): string {
  if (orders.length === 0) return problem
  return `${orders.length === 1 ? 'Order' : 'Orders'} ${orders.join(', ')} — ${problem}`
}
