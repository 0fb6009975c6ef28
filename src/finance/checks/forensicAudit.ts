import { backendClient } from '@/core/backendClient'
import { counted } from '@/shared/counted'
import { count, money } from '@/shared/officeText'
import { type Period, partsOf } from './periods'

/** What the checks go by: sales that were completed and paid in the period, without those of test tills. */
export interface ForensicFigures {
  branches: number
  sales: number
  totalSales: number
  totalVat: number
  totalSubtotal: number
  totalPaid: number
  vatMismatches: number
  vatVariance: number
  subtotalMismatches: number
  unbalancedSales: number
  unfunded: number
  unpostedSales: number
  withoutNumber: number
  sandboxSales: number
  /** What lines below zero gave back, and what the refunds say that they paid out. */
  returned: number
  refunds: number
  closures: number
  cashVarianceNet: number
  cashVarianceAbs: number
  journalCount: number
  /** The balances by type of account, each taken as it is above zero. */
  magnitude: number
  vatReturnsCount: number
}

export interface ForensicScope extends Period {
  bookId: string
  /** One store of the book, or else all of them. */
  branchId?: string
}

const argsOf = ({ bookId, branchId }: ForensicScope, { from, to }: Period) => ({
  _book_id: bookId,
  _branch_id: branchId,
  _from: from,
  _to: to,
})

/** These say how things stand, whatever the period. */
const STANDING: readonly (keyof ForensicFigures)[] = ['branches', 'magnitude', 'vatReturnsCount']

export const forensicFiguresOf = (scope: ForensicScope) => ({
  queryKey: ['journal_entries', 'forensic-audit', scope],
  async queryFn() {
    const whole: Partial<ForensicFigures> = {}
    for (const part of partsOf(scope)) {
      const { data } = await backendClient.rpc('forensic_figures', argsOf(scope, part)).throwOnError()
      for (const [name, figure] of Object.entries(data as unknown as ForensicFigures)) {
        const key = name as keyof ForensicFigures
        whole[key] = STANDING.includes(key) ? figure : (whole[key] ?? 0) + figure
      }
    }
    return whole as ForensicFigures
  },
})

export async function backfillInvoiceNumbers(scope: ForensicScope): Promise<number> {
  let numbered = 0
  for (const part of partsOf(scope)) {
    const { data } = await backendClient.rpc('backfill_invoice_numbers', argsOf(scope, part)).throwOnError()
    numbered += data
  }
  return numbered
}

export type Severity = 'pass' | 'warn' | 'fail'

export interface ForensicFinding {
  id: string
  title: string
  severity: Severity
  detail: string
  fix?: string
  metrics?: readonly (readonly [label: string, value: string])[]
  /** The section of the books where it is worked on. */
  route?: string
  /** Can be mended from here. */
  canFix?: true
}

/** A few wrong sums may be a till's; more are a rule that is wrong. */
const MANY_MISMATCHES = 5
const SMALL_GAP = 100
const SMALL_CASH_VARIANCE = 500

const gradeOf = (isClean: boolean, isSmall: boolean): Severity =>
  isClean ? 'pass' : isSmall ? 'warn' : 'fail'

function checkVat(figures: ForensicFigures): Omit<ForensicFinding, 'id' | 'title'> {
  const { vatMismatches: wrong, sales, totalVat, vatVariance, totalSubtotal } = figures
  return {
    severity: gradeOf(wrong === 0, wrong < MANY_MISMATCHES),
    detail:
      wrong === 0
        ? `All ${count(sales)} completed sales calculate VAT correctly at 15% inclusive, line by line. Cumulative VAT ${money(totalVat)}.`
        : `${count(wrong)} sales have VAT amounts that don't match the VAT of their lines (total variance ${money(vatVariance)}).`,
    fix: wrong
      ? 'Compare the VAT types of the products with what was charged, and investigate the affected sales in the Transaction Journal.'
      : undefined,
    metrics: [
      ['Total VAT', money(totalVat)],
      ['Sales', count(sales)],
      ['Sales excl. VAT', money(totalSubtotal)],
    ],
    route: wrong ? 'journals' : undefined,
  }
}

function checkPayments(figures: ForensicFigures): Omit<ForensicFinding, 'id' | 'title'> {
  const { unbalancedSales: wrong, sales, unfunded, totalSales, totalPaid } = figures
  const share = ((wrong / Math.max(sales, 1)) * 100).toFixed(1)
  return {
    severity: gradeOf(wrong === 0, Math.abs(unfunded) < SMALL_GAP),
    detail:
      wrong === 0
        ? `All ${count(sales)} completed sales are fully paid.`
        : `${count(wrong)} sales (${share}%) have payments that don't match the sale total. Net unfunded amount: ${money(unfunded)}.`,
    fix: wrong
      ? 'Review Sales → Payments in the Transaction Journal. Common causes: aborted card capture, offline sync race, or a payment posted to the wrong sale. Reconcile before submitting VAT.'
      : undefined,
    metrics: [
      ['Total sales value', money(totalSales)],
      ['Total payments captured', money(totalPaid)],
      ['Gap', money(totalSales - totalPaid)],
    ],
    route: wrong ? 'reconcile' : undefined,
  }
}

function checkRefunds({ refunds, returned }: ForensicFigures): Omit<ForensicFinding, 'id' | 'title'> {
  const isClean = Math.abs(returned - refunds) < 1
  return {
    severity: isClean ? 'pass' : 'warn',
    detail: isClean
      ? `The refund register balances against the goods that came back in sales. Total: ${money(refunds)}.`
      : `Approved refunds total ${money(refunds)}, but goods that came back in sales total ${money(returned)}. Variance ${money(returned - refunds)}.`,
    fix: isClean
      ? undefined
      : 'Compare the Refunds register against sales with returned goods. Missing refund records should be created retrospectively so credit-note documentation exists for SARS.',
    route: isClean ? undefined : 'credit-notes',
  }
}

function checkCash(figures: ForensicFigures): Omit<ForensicFinding, 'id' | 'title'> {
  const { closures, cashVarianceNet: net, cashVarianceAbs: whole } = figures
  return {
    severity: gradeOf(whole === 0, whole < SMALL_CASH_VARIANCE),
    detail:
      whole === 0
        ? 'No cash-up variances recorded.'
        : `${count(closures)} cash-ups produced ${money(whole)} absolute variance (net ${net < 0 ? 'short' : 'over'} ${money(Math.abs(net))}).`,
    fix:
      whole >= SMALL_CASH_VARIANCE
        ? 'Investigate high-variance closures on the Cash Up page of their store. Persistent short amounts often trace back to unpaid staff meals, missing pay-outs, or float mishandling.'
        : undefined,
    metrics: [
      ['Closures', count(closures)],
      ['Net variance', money(net)],
      ['Absolute variance', money(whole)],
    ],
    route: whole ? 'reconcile' : undefined,
  }
}

function checkLedger(figures: ForensicFigures): Omit<ForensicFinding, 'id' | 'title'> {
  const { journalCount, magnitude, unpostedSales: missing } = figures
  const run = 'Run "GL ↔ POS Tie-Out" to auto-post'
  if (journalCount === 0) {
    return {
      severity: 'fail',
      detail:
        'No journal entries have been posted to the General Ledger. Trial balance is empty — no Balance Sheet or Income Statement can be produced.',
      fix: `${run} sales, cost of sales, VAT payable, and cash/card receipts to the ledger. Do this before generating any financial statements or VAT return.`,
      route: 'tie-out',
    }
  }
  const posted = `${count(journalCount)} journal entries posted. Trial balance magnitude: ${money(magnitude)}.`
  if (missing > 0) {
    return {
      severity: 'fail',
      detail: `${posted} Missing in it, or changed since: ${counted(missing, 'sale')}.`,
      fix: `${run} them. Do this before generating any financial statements or VAT return.`,
      route: 'tie-out',
    }
  }
  return { severity: magnitude < 0.02 ? 'warn' : 'pass', detail: posted, route: 'journals' }
}

/** Grades a company's sales and books, in the order in which a bookkeeper works through them. */
export function findingsOf(figures: ForensicFigures): ForensicFinding[] {
  const { subtotalMismatches, vatReturnsCount, withoutNumber, sandboxSales } = figures
  return [
    { id: 'vat-formula', title: 'VAT calculation (15% inclusive)', ...checkVat(figures) },
    {
      id: 'subtotal-total',
      title: 'Subtotal + VAT = Total',
      severity: subtotalMismatches ? 'fail' : 'pass',
      detail: subtotalMismatches
        ? `${count(subtotalMismatches)} sales fail the subtotal+VAT=total check.`
        : 'Every completed sale reconciles: subtotal plus VAT equals the recorded total.',
      route: subtotalMismatches ? 'journals' : undefined,
    },
    { id: 'payments-match', title: 'Sales vs payments received', ...checkPayments(figures) },
    { id: 'refunds', title: 'Refund reconciliation', ...checkRefunds(figures) },
    { id: 'cashup', title: 'Cash-up variance', ...checkCash(figures) },
    { id: 'gl-ledger', title: 'General Ledger posting', ...checkLedger(figures) },
    {
      id: 'vat-returns',
      title: 'VAT Returns filed',
      severity: vatReturnsCount ? 'pass' : 'warn',
      detail: vatReturnsCount
        ? `${count(vatReturnsCount)} VAT return(s) recorded in the system.`
        : 'No VAT201 returns have been generated in the system yet.',
      fix: vatReturnsCount
        ? undefined
        : 'Once the GL is posted, generate a VAT201 return under Finance → VAT Returns for the appropriate period (typically two-month cycle).',
      route: 'vat',
    },
    {
      id: 'invoice-numbers',
      title: 'Invoice number completeness',
      severity: withoutNumber ? 'warn' : 'pass',
      detail: withoutNumber
        ? `${count(withoutNumber)} completed sales have no invoice_number.`
        : 'Every completed sale has an invoice number allocated.',
      fix: withoutNumber
        ? 'Run the invoice-numbering backfill so every completed sale has a sequential VAT invoice reference before returns are filed.'
        : undefined,
      route: withoutNumber ? 'journals' : undefined,
      canFix: withoutNumber ? true : undefined,
    },
    {
      id: 'sandbox',
      title: 'Sandbox / demo data contamination',
      severity: sandboxSales ? 'warn' : 'pass',
      detail: sandboxSales
        ? `${count(sandboxSales)} sales carry the is_sandbox flag and should be excluded from statutory reporting.`
        : 'No sandbox-flagged transactions found in live data.',
      route: sandboxSales ? 'journals' : undefined,
    },
  ]
}

/** What the whole audit comes to. */
export function verdictOf(findings: readonly ForensicFinding[]): { severity: Severity; text: string } {
  const numberOf = (severity: Severity) => findings.filter((finding) => finding.severity === severity).length
  const failures = numberOf('fail')
  const warnings = numberOf('warn')
  if (failures > 0) {
    return {
      severity: 'fail',
      text: `${failures} critical ${failures === 1 ? 'finding' : 'findings'} must be resolved before this data can be shared with an accountant or SARS.`,
    }
  }
  if (warnings > 0) {
    return {
      severity: 'warn',
      text: `${warnings} ${warnings === 1 ? 'warning' : 'warnings'} identified — investigate and reconcile before month-end close, but data is broadly consistent.`,
    }
  }
  return { severity: 'pass', text: 'All integrity checks passed. Data is safe to share.' }
}
