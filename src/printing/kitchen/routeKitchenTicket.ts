/*
 * Groups an order's lines by printer, renders one slip for each and brings it to paper or into the
 * print queue. With a line to the backend, routeKitchenTicket looks up the branch's printers,
 * caches them and hands over to printOnStations, which leaves to the queue what can't be printed
 * directly. Forced, offline, on an installed terminal or after a failed or empty lookup,
 * printKitchenSlipsLocally works from that cache or the terminal's own printer, and printElsewhere
 * finds a place for what failed. Both ways gather printed slips, errors and waiting ids in one
 * result, where the ids stand in the order of their errors, since reportPrintIssue pairs them by
 * position.
 */
import { backendClient } from '@/core/backendClient'
import { isInstalledTerminal } from '@/core/shell/platform'
import { isHDCActive } from '@/device/historicalDayCapture'
import { branchUsesKds } from '@/device/kitchen/kdsUsage'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { readTerminalSession } from '@/device/terminalSession'
import { newId } from '@/shared/ids'
import { withTimeout } from '@/shared/withTimeout'
import { getActivePrinter } from '../activePrinter'
import { type BranchPrinter, cacheKitchenPrinters, loadCachedKitchenPrinters } from '../branchPrinters'
import { printDebugLog } from '../printDebugLog'
import { needsDialog } from '../printer'
import { type PrintJobDescriptor, printQueue } from '../queue/printQueue'
import { reachesPrinter } from '../reachesPrinter'
import { loadTemplate } from '../templates/loadTemplate'
import type { KitchenItem } from '../templates/slipRecord'
import { defaultTemplate, type SlipTemplate, type SlipType } from '../templates/slipTemplates'
import { groupItemsByPrinter } from './groupItemsByPrinter'
import { type KitchenTicketContext, renderKitchenSlip } from './kitchenSlip'
import { printKitchenSlipDirect } from './printDirect'
import { mayHavePrinted, messageOf, POSSIBLE_COPY } from './slipPrinter'
import { fetchBranchPrintersViaProxy } from './terminalProxyPrinters'

export interface KitchenRouteResult {
  /** Slips on paper, or safe in the print queue. */
  printed: number
  /** Lines that no slip shows. */
  skipped: number
  /** "Printer: what is wrong with it", for whoever sent the order. */
  errors: string[]
  /** The ids of the slips that wait on this device, in the order of their errors. */
  waiting?: string[]
  /** What the kitchen's printers didn't take lies at this till. */
  isPrintedHere?: boolean
}

/** A stalled backend must not hold up the kitchen. */
const LOOK_UP_MS = 2500

interface RouteOptions {
  /**
   * Goes straight to the local way, without asking the backend for printers, even when the browser
   * is online.
   */
  forceLocal?: boolean
  /** Off for whoever sends the order again when no slip has come out: one that waited would print a second time. */
  mayWait?: boolean
}

/** Prints an order's new lines where they are prepared. Never throws for a printer: no sale depends on a slip. */
export async function routeKitchenTicket(
  items: readonly KitchenItem[],
  context: KitchenTicketContext,
  { forceLocal = false, mayWait = true }: RouteOptions = {},
): Promise<KitchenRouteResult> {
  const { branchId } = context
  // Without a branch there is neither a list of printers nor a queue to turn to.
  if (items.length === 0 || !branchId) return { printed: 0, skipped: 0, errors: [] }
  // What is entered for a past day was eaten long ago.
  if (isHDCActive()) return { printed: 0, skipped: items.length, errors: [] }
  const reason = whyLocal(forceLocal)
  if (reason) return printKitchenSlipsLocally(items, context, reason, mayWait)
  // A kitchen without a screen lives by its printers; a butchery has neither.
  if (!branchUsesKds(branchId) && loadCachedKitchenPrinters(branchId).length === 0) {
    // The lookup below isn't reached from here, so a branch without a screen depends on its
    // printers having been cached beforehand.
    return { printed: 0, skipped: 0, errors: [] }
  }

  let printers: BranchPrinter[]
  try {
    // Both a refusal and an answer later than the limit end in the catch.
    const found = fetchBranchPrintersViaProxy(branchId, ['kitchen', 'bar'])
    printers = await withTimeout(found, LOOK_UP_MS, 'kitchen printer config')
  } catch (error) {
    // The cache is left as it was, so the local way still has the printers of the last good
    // answer.
    const message = 'Kitchen printer lookup failed — trying local direct print'
    printDebugLog.append('kitchen.configFail', message, error, 'warn')
    return printKitchenSlipsLocally(items, context, 'printer config lookup failed')
  }
  // Also when none is left: those that were switched off would go on getting orders.
  cacheKitchenPrinters(branchId, printers)
  if (printers.length === 0) {
    // The cache was emptied just above, which leaves the terminal's own printer as the only one
    // for the local way.
    const message = 'No active kitchen/bar printers configured for branch — falling back to local thermal'
    printDebugLog.append('kitchen.noPrinters', message, { branchId }, 'warn')
    return printKitchenSlipsLocally(items, context, 'no kitchen printers configured')
  }
  return printOnStations(printers, items, context)
}

/** The only reason that leaves a terminal with a line to other tills. */
const INSTALLED = 'installed terminal local print'

/**
 * The order counts: INSTALLED comes back only when the sale isn't forced and the browser isn't
 * offline, and printKitchenSlipsLocally relies on that when it leaves slips to other tills.
 */
function whyLocal(forceLocal: boolean): string | null {
  if (forceLocal) return 'sale queued offline'
  if (navigator.onLine === false) return 'browser offline'
  return isInstalledTerminal() ? INSTALLED : null
}

/**
 * With no session this is null. Printers that belong to a terminal then rank behind those that
 * serve all.
 */
const ownTerminal = () => readTerminalSession()?.terminal_id ?? null

/**
 * Every type but 'bar' gets the kitchen's design, also null.
 */
const slipTypeOf = ({ printer_type }: Pick<BranchPrinter, 'printer_type'>): SlipType =>
  printer_type === 'bar' ? 'bar' : 'kitchen'

/**
 * Works through the printers one after another. A slip that fails is noted, and the next printer
 * still gets its own.
 */
async function printOnStations(
  printers: readonly BranchPrinter[],
  items: readonly KitchenItem[],
  context: KitchenTicketContext,
): Promise<KitchenRouteResult> {
  // Skipped stays 0: the caller makes sure that there is a printer, and then groupItemsByPrinter
  // places every line.
  const result = { printed: 0, skipped: 0, errors: [] as string[], waiting: [] as string[] }
  // Not awaited here: all slips share this one lookup, and templateOf limits how long each waits
  // for it.
  const tenantId = findTenant(context.branchId)
  for (const { printer, items: lines } of groupItemsByPrinter(printers, items, ownTerminal())) {
    // Made outside the try, so that the catch can name the same id under which the job was offered
    // to the queue.
    const id = newId()
    try {
      const template = await templateOf(slipTypeOf(printer), tenantId, context.branchId)
      const payload = renderKitchenSlip(template, printer.name, context, lines)
      const job = queueJob(id, printer, payload, context)
      // A printer that this device can't reach is left to the queue at once, without a direct
      // attempt that must fail.
      if (await reachesPrinter(printer)) await printDirectOrQueue(printer, job, context, lines)
      else await printQueue.enqueue(job)
      result.printed++
    } catch (error) {
      result.errors.push(`${printer.name}: ${messageOf(error)}`)
      // Pushed together with the error, which keeps both lists in step.
      result.waiting.push(id)
    }
  }
  return result
}

/**
 * Throws only when the queue doesn't take the slip either; printOnStations turns that into an
 * error with a waiting id.
 */
async function printDirectOrQueue(
  printer: BranchPrinter,
  job: PrintJobDescriptor,
  context: KitchenTicketContext,
  lines: readonly KitchenItem[],
): Promise<void> {
  try {
    // The mark goes in front of the direct print only. The job keeps the bare payload and carries
    // mayBeCopy beside it.
    await printKitchenSlipDirect(printer, copyMark(context.mayBeCopy) + job.payload)
    logSlip('kitchen.directOk', `Kitchen slip printed directly on ${printer.name}`, context, lines)
  } catch (error) {
    printDebugLog.append('kitchen.directFail', `${printer.name} left to the print queue`, error, 'warn')
    // The queue gets the error along with the job, since it tells whether paper may have come out
    // already.
    await printQueue.takeOver(job, error)
  }
}

/**
 * The payload goes in without a copy mark, and the id comes from the caller, who may have to
 * report it as waiting.
 */
const queueJob = (
  id: string,
  printer: Pick<BranchPrinter, 'id'>,
  payload: string,
  { branchId, orderNumber, sentAt, mayBeCopy }: KitchenTicketContext,
): PrintJobDescriptor => ({
  id,
  branchId,
  printerId: printer.id,
  jobType: 'kitchen_order',
  payload,
  orderNumber,
  orderedAt: sentAt,
  mayBeCopy,
})

const copyMark = (mayBeCopy = false) => (mayBeCopy ? POSSIBLE_COPY : '')

const logSlip = (
  stage: string,
  message: string,
  { orderNumber }: KitchenTicketContext,
  items: readonly KitchenItem[],
) => printDebugLog.append(stage, message, { orderNumber, items: items.length })

/**
 * The terminal's session answers without a request, but only for its own branch. A failed lookup
 * becomes an empty list and so null, which means the default design.
 */
async function findTenant(branchId: string): Promise<string | null> {
  const session = readTerminalSession()
  if (session?.branch_id === branchId && session.customer_id) return session.customer_id
  const query = () => backendClient.from('branches').select('*').eq('id', branchId)
  const branches = await selectWithProxyFallback('branches', branchId, query).catch(() => [])
  return branches.find(({ id }) => id === branchId)?.customer_id ?? null
}

/**
 * Doesn't fail for want of a design: a missing tenant, an error or a late answer all give the
 * default one. The limit covers the tenant and the template together.
 */
async function templateOf(
  type: SlipType,
  tenant: Promise<string | null>,
  branchId: string,
): Promise<SlipTemplate> {
  const designed = tenant.then((id) => (id ? loadTemplate(id, branchId, type) : defaultTemplate(type)))
  return withTimeout(designed, LOOK_UP_MS, 'slip template').catch(() => defaultTemplate(type))
}

/**
 * What a branch's printer and the terminal's own both can fill in, so that grouping, rendering and
 * printing treat them alike.
 */
type KitchenPrinter = Pick<
  BranchPrinter,
  | 'id'
  | 'name'
  | 'printer_type'
  | 'assigned_station_id'
  | 'assigned_terminal_id'
  | 'connection_type'
  | 'ip_address'
  | 'port'
  | 'model'
  | 'qz_printer_name'
>

/** The terminal's receipt printer, for when no kitchen printer can be found or reached. A print dialog is none. */
function terminalThermalPrinter(): KitchenPrinter | null {
  const printer = getActivePrinter()
  if (!printer || needsDialog(printer)) return null
  // Shaped so that chooseKitchenPrinter picks it for every line when it stands alone. The id
  // belongs to no printer of the branch, so no job may be queued under it.
  return {
    id: 'terminal-local-thermal',
    name: 'Terminal Thermal',
    printer_type: 'kitchen',
    assigned_station_id: null,
    assigned_terminal_id: null,
    connection_type: printer.connectionType,
    ip_address: printer.ipAddress ?? null,
    port: printer.port ?? null,
    model: printer.model ?? null,
    qz_printer_name: printer.qzPrinterName ?? null,
  }
}

/**
 * Prints without the backend's list. Cached printers come first; the terminal's own takes part
 * from the start only when none is cached, and otherwise stands in for those that fail.
 */
async function printKitchenSlipsLocally(
  items: readonly KitchenItem[],
  context: KitchenTicketContext,
  reason: string,
  mayWait = true,
): Promise<KitchenRouteResult> {
  const result = { printed: 0, skipped: 0, errors: [] as string[], waiting: [] as string[] }
  const cached = loadCachedKitchenPrinters(context.branchId)
  const thermal = terminalThermalPrinter()
  const printers: KitchenPrinter[] = cached.length > 0 ? cached : thermal ? [thermal] : []
  const elsewhere = await printersElsewhere(cached)
  if (printers.length === 0) {
    result.skipped = items.length
    result.errors.push('No cached kitchen printer or terminal thermal printer available offline')
    return result
  }
  const facts = { reason, branchId: context.branchId, printers: printers.length, items: items.length }
  printDebugLog.append('kitchen.localStart', 'Printing kitchen slips directly from terminal', facts, 'warn')
  const failed: FailedSlip[] = []
  for (const { printer, items: lines } of groupItemsByPrinter(printers, items, ownTerminal())) {
    // The default design is at hand without a request, so no slip waits for the backend here.
    const template = defaultTemplate(slipTypeOf(printer))
    const payload = renderKitchenSlip(template, printer.name, context, lines)
    if (elsewhere.has(printer.id)) {
      // On an installed terminal with a line, the queue can pass the slip to the till that reaches
      // the printer. Forced or offline it counts as failed, and the terminal's own printer gets a
      // chance first.
      if (reason === INSTALLED) await leaveToOthers(printer, payload, context, result)
      else failed.push({ printer, payload, lines, error: new Error('It hangs on another till') })
      continue
    }
    try {
      await printKitchenSlipDirect(printer, copyMark(context.mayBeCopy) + payload)
      result.printed++
      logSlip('kitchen.localOk', `Kitchen slip printed locally on ${printer.name}`, context, lines)
    } catch (error) {
      const message = `Local kitchen print failed on ${printer.name}`
      printDebugLog.append('kitchen.localFail', message, error, 'error')
      // Kept until all printers had their turn, so that one fallback slip can hold the lines of
      // all that failed.
      failed.push({ printer, payload, lines, error })
    }
  }
  if (failed.length === 0) return result
  // The queue knows the branch's own printers only.
  if (cached.length === 0) return { ...result, errors: failed.map(describeFailure) }
  // Once one slip is out, whoever resends only when none came out won't send again. The rest must
  // then be allowed to wait, or it would be lost.
  const rest = await printElsewhere(failed, thermal, context, mayWait || result.printed > 0)
  // Errors and ids are joined in the same order, so they still match. A slip that couldn't be left
  // to another till isn't on this till's paper, so isPrintedHere doesn't hold then.
  return {
    ...result,
    printed: result.printed + rest.printed,
    errors: [...result.errors, ...rest.errors],
    waiting: [...result.waiting, ...rest.waiting],
    isPrintedHere: rest.isPrintedHere && result.errors.length === 0,
  }
}

/** The ids of those that only other devices reach. */
async function printersElsewhere(printers: readonly BranchPrinter[]): Promise<Set<string>> {
  const reached = await Promise.all(printers.map(reachesPrinter))
  // The answers stand in the order of the printers, so the position links each id to its own.
  return new Set(printers.flatMap(({ id }, at) => (reached[at] ? [] : id)))
}

/**
 * Writes into the caller's result. A slip in the queue counts as printed; one that the queue
 * doesn't take adds an error and its id together.
 */
async function leaveToOthers(
  printer: KitchenPrinter,
  payload: string,
  context: KitchenTicketContext,
  result: { printed: number; errors: string[]; waiting: string[] },
): Promise<void> {
  const id = newId()
  try {
    await printQueue.enqueue(queueJob(id, printer, payload, context))
    result.printed++
  } catch (error) {
    result.errors.push(describeFailure({ printer, error }))
    result.waiting.push(id)
  }
}

/** Brings what the kitchen's printers didn't take to the terminal's own, or else to the print queue. */
async function printElsewhere(
  failed: readonly FailedSlip[],
  thermal: KitchenPrinter | null,
  context: KitchenTicketContext,
  mayWait: boolean,
): Promise<Omit<KitchenRouteResult, 'skipped'> & { waiting: string[] }> {
  // One doubtful slip marks the whole fallback slip, as it holds the lines of all of them.
  const mayBeCopy = context.mayBeCopy || failed.some(({ error }) => mayHavePrinted(error))
  const lines = failed.flatMap((slip) => slip.lines)
  const fallback = thermal && (await printOnThermal(thermal, lines, { ...context, mayBeCopy }))
  if (fallback === 'printed') {
    // One slip came out, however many printers failed. Their errors still go along, to tell which
    // printers need a look.
    return { printed: 1, errors: failed.map(describeFailure), waiting: [], isPrintedHere: true }
  }
  if (!mayWait) return { printed: 0, errors: failed.map(describeFailure), waiting: [] }
  // A fallback that broke off midway may have left paper too, which makes copies of all the slips
  // that are now queued. The doubt about a slip's own printer travels in its error, through
  // leaveWaiting.
  const isOnThermal = fallback !== null && mayHavePrinted(fallback.error)
  const order = { ...context, mayBeCopy: context.mayBeCopy || isOnThermal }
  const left = await Promise.all(failed.map((slip) => leaveWaiting(slip, order)))
  // If the queue takes the first of two slips but not the second, left is [null, id]: one printed,
  // one error and one waiting id.
  const errors = failed.filter((_, at) => left[at]).map(describeFailure)
  // Added last, because it has no waiting id of its own and would shift the pairs if it came
  // earlier.
  if (errors.length > 0 && fallback) errors.push(describeFailure(fallback))
  return { printed: left.filter((id) => !id).length, errors, waiting: left.flatMap((id) => id ?? []) }
}

interface Failure {
  printer: KitchenPrinter
  error: unknown
}

/**
 * Keeps the rendered payload for the queue, and the lines for the joint slip on the terminal's
 * printer.
 */
interface FailedSlip extends Failure {
  payload: string
  lines: readonly KitchenItem[]
}

const describeFailure = ({ printer, error }: Failure) => `${printer.name}: ${messageOf(error)}`

/** One slip for all that the kitchen's printers didn't take. */
async function printOnThermal(
  thermal: KitchenPrinter,
  lines: readonly KitchenItem[],
  context: KitchenTicketContext,
): Promise<'printed' | Failure> {
  // A failure is returned, not thrown, because printElsewhere still needs its error to judge
  // whether paper came out.
  try {
    const slip = renderKitchenSlip(defaultTemplate('kitchen'), 'OFFLINE KITCHEN', context, lines)
    await printKitchenSlipDirect(thermal, copyMark(context.mayBeCopy) + slip)
    const message = 'All kitchen items printed on terminal thermal fallback'
    logSlip('kitchen.localFallbackOk', message, context, lines)
    return 'printed'
  } catch (error) {
    return { printer: thermal, error }
  }
}

/** Null once the print queue has the slip. Else it waits on this device under that id, and somebody has to know. */
function leaveWaiting(
  { printer, payload, error }: FailedSlip,
  context: KitchenTicketContext,
): Promise<string | null> {
  const id = newId()
  // Settles with an id instead of rejecting, so one refused slip doesn't cut short the Promise.all
  // over the others.
  return printQueue.takeOver(queueJob(id, printer, payload, context), error).then(
    () => null,
    () => id,
  )
}
