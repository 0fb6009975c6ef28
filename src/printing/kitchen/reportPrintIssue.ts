import { viewLogAction } from '@/core/activityLog/viewLog'
import { notify } from '@/ui/layers/toast'
import { lastNumberSegment } from '../escpos/lines'
import type { KitchenRouteResult } from './routeKitchenTicket'

interface Issue {
  problem: string
  order: string | null
  /** What waits on this device for the order, by id. Without any, only people can settle it. */
  waiting: Set<string>
}

/** What the notice says until somebody closes it, or the kitchen hears of the orders after all. */
let unread: Issue[] = []

/** A notice that was taken away may still say so after the next one has come. */
let noticeNumber = 0
const noticeId = () => `kitchen-print-issue-${noticeNumber}`

/**
 * What has left the device lately: a slip may go out while its problem is still on the way to the notice. Some evenings
 * have a hundred such slips.
 */
const sent: string[] = []
const SENT_KEPT = 500

/**
 * Tells the till that slips of this order didn't come out, each problem as "Printer: what is wrong with it". It stays
 * until somebody closes it, and what comes meanwhile is added: nobody cooks what the kitchen doesn't know of. `waiting` names
 * what waits on this device for each problem, or for them all. Once that has left, the problem goes too: who reads it later
 * would tell the kitchen of a dish that is cooking.
 */
export function reportPrintIssue(
  problems: readonly string[],
  orderNumber?: string | null,
  waiting: readonly string[] = [],
): void {
  const order = orderNumber ? lastNumberSegment(orderNumber) : null
  const issues = problems.flatMap((problem, at) => {
    const own = at < waiting.length ? [waiting[at]!] : waiting
    const left = own.filter((id) => !sent.includes(id))
    return own.length > 0 && left.length === 0 ? [] : { problem, order, waiting: new Set(left) }
  })
  if (issues.length === 0) return
  unread.push(...issues)
  show()
}

/** Tells what went wrong with the slips of an order, and for as long as it matters. */
export function reportSlips(
  { errors, waiting, isPrintedHere }: KitchenRouteResult,
  orderNumber?: string | null,
): void {
  if (!isPrintedHere) {
    reportPrintIssue(errors, orderNumber, waiting)
    return
  }
  notify.warning('The slip for the kitchen came out at this till', {
    description: errors.join('\n'),
    classNames: { description: 'whitespace-pre-line' },
    duration: READ_MS,
    closeButton: true,
  })
}

/** The paper lies there, and says the same. */
const READ_MS = 20_000

/** These have left the device: the print queue looks after them from now on, or the kitchen's screens show them. */
export function endPrintIssues(ids: readonly string[]): void {
  sent.push(...ids)
  sent.splice(0, sent.length - SENT_KEPT)
  const still = unread.filter(({ waiting }) => {
    const isOver = ids.filter((id) => waiting.delete(id)).length > 0 && waiting.size === 0
    return !isOver
  })
  if (still.length === unread.length) return
  unread = still
  if (unread.length > 0) {
    show()
    return
  }
  notify.dismiss(noticeId())
  noticeNumber++
}

function show(): void {
  const printers = new Set(unread.map(({ problem }) => problem.split(': ')[0]))
  const shown = noticeNumber
  notify.warning(`Kitchen print issue on ${printers.size} printer(s)`, {
    id: noticeId(),
    description: [...new Set(unread.map(({ problem }) => problem))].map(describe).join('\n'),
    classNames: { description: 'whitespace-pre-line' },
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
    action: viewLogAction(),
    onDismiss: () => {
      if (shown === noticeNumber) unread = []
    },
  })
}

function describe(problem: string): string {
  const orders = new Set(unread.flatMap((issue) => (issue.problem === problem && issue.order) || []))
  if (orders.size === 0) return problem
  return `${orders.size === 1 ? 'Order' : 'Orders'} ${[...orders].join(', ')} — ${problem}`
}
