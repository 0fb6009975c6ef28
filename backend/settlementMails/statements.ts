/*
 * Turns a period's redemptions into the mails that tell stores and the company what is to be paid.
 * statementsOf settles the period per store, reads the fees and the company's name, and gives a
 * Statement for each store with a branch_id, then a copy if there is an extra recipient. Texts and
 * files are made only when a statement's write is called; a store's single payments are read then
 * too, within the same bounds as its totals.
 */
import { firstName, lastDigits } from '../../src/patrons/settlement/memberInFiles'
import type { Report } from '../../src/reports/report/report'
import { counted } from '../../src/shared/counted'
import { dateTime, money } from '../../src/shared/officeText'
import { endOfTradingDayIso, startOfTradingDayIso, type TradingDate } from '../../src/shared/tradingDay'
import type { Sql } from '../db/database'
import { settledPeriod } from '../functions/app-operations/settledPeriod'
import {
  addUp,
  type FeeSettings,
  feesOf,
  type StoreSettlement,
  storesOf,
} from '../functions/app-operations/settlement'
import { LINES, type SettlementLine } from '../functions/app-operations/settlementLines'
import { jsonRows } from '../functions/sync-terminal-data/rows'
import type { Email } from '../outbox'
import { attachReport, periodText } from '../reportMails/reportPaper'

/**
 * The file for a store shows the member through firstName and lastDigits, not patron_name and
 * patron_phone as the line carries them. What comes out empty is shown as a dash.
 */
const LINE_REPORT: Report<SettlementLine> = {
  id: 'app-redemptions',
  title: 'App redemptions',
  fileName: 'app-redemptions',
  rowKey: ({ id }) => id,
  columns: [
    { key: 'occurred_at', label: 'Date', accessor: (line) => dateTime(line.occurred_at) },
    { key: 'kind', label: 'Type', accessor: ({ kind }) => (kind === 'wallet' ? 'App wallet' : 'App order') },
    { key: 'member', label: 'Member', accessor: (line) => firstName(line.patron_name) || '—' },
    { key: 'phone', label: 'Phone', accessor: (line) => lastDigits(line.patron_phone) || '—' },
    { key: 'reference', label: 'Reference', accessor: (line) => line.reference || '—' },
    { key: 'amount', label: 'Amount', currency: true, accessor: ({ amount }) => amount },
  ],
}

const STORE_REPORT: Report<StoreSettlement> = {
  id: 'app-settlement',
  title: 'App settlement',
  fileName: 'app-settlement',
  rowKey: ({ branch_id }) => branch_id ?? '',
  columns: [
    { key: 'branch', label: 'Store', accessor: ({ branch_name }) => branch_name },
    { key: 'wallet', label: 'Wallet', currency: true, accessor: (store) => store.wallet_amount },
    { key: 'orders', label: 'App orders', currency: true, accessor: (store) => store.order_amount },
    { key: 'gross', label: 'Gross', currency: true, accessor: ({ gross }) => gross },
    { key: 'fees', label: 'Fees', currency: true, accessor: ({ fee_total }) => fee_total },
    { key: 'net', label: 'Net payable', currency: true, accessor: ({ net_payable }) => net_payable },
  ],
}

/**
 * The keys are also the kinds that a StatementPeriod may have, so a new kind needs its heading
 * here.
 */
const HEADINGS = {
  weekly: 'Weekly summary',
  monthly: 'Monthly statement',
  asked: 'App settlement statement',
} as const

export interface StatementPeriod {
  customerId: string
  /** Null for all stores. */
  branchId: string | null
  /**
   * Both days belong to the period: it runs from the start of this one to the end of `to`.
   */
  from: TradingDate
  to: TradingDate
  kind: keyof typeof HEADINGS
}

export interface Statement {
  /** The store, or the company for the copy that tells of all of them. */
  recipientId: string
  name: string
  /** Empty where nobody has given an address. */
  to: string
  /**
   * Deferred because it makes the file and, for a store, reads the lines: sendOnce doesn't call it
   * for a recipient already served or without an address.
   */
  write: () => Promise<Omit<Email, 'to' | 'template'>>
}

/** Who gets a statement of a period: each store that is owed something or owes it, and whoever is to have a copy. */
export async function statementsOf(sql: Sql, period: StatementPeriod): Promise<Statement[]> {
  const { customerId, branchId, from, to } = period
  // No user's rights are weighed here: the period is asked for as an administrator with no list of
  // branches, so the caller must have settled beforehand that customerId and branchId may be read.
  const settled = settledPeriod(
    { customerId, branchIds: null, isAdministrator: true },
    { branchId, from: startOfTradingDayIso(from), to: endOfTradingDayIso(to) },
  )
  const stores = await storesOf(sql, settled)
  // Without stores there is no copy either. sendDueStatements still writes the company's row then,
  // so the period isn't gone through again.
  if (stores.length === 0) return []
  const fees = await feesOf(sql, customerId)
  const [company] = await jsonRows<{ name: string }>(
    sql,
    `select coalesce(nullif(business_display_name, ''), name) as name from customers where id = $1`,
    [customerId],
  )
  const organisation = company!.name
  const heading = HEADINGS[period.kind]
  const subject = (whose: string) => `${heading}: ${whose}, ${periodText(period)}`
  const paper = {
    title: heading,
    organisation,
    generatedBy: '',
    scope: { customerId, branchId: branchId ?? '', from, to },
    notes: [],
  }

  // A settlement without a branch_id gets no statement of its own, yet it stays in stores and so
  // counts in the copy's totals and file.
  const ofStores = stores
    .filter((store) => store.branch_id)
    .map(
      (store): Statement => ({
        recipientId: store.branch_id!,
        name: store.branch_name,
        to: store.branch_email,
        async write() {
          // The id decides between payments of the same moment, so their order in the file is
          // fixed.
          const lines = await jsonRows<SettlementLine>(sql, `${LINES} order by occurred_at, id`, [
            customerId,
            [store.branch_id],
            settled.from,
            settled.before,
          ])
          // A statement that was asked for leaves out SAME_MONEY: the entry is then false, and the
          // filter drops it before the paragraphs are joined.
          return {
            subject: subject(store.branch_name),
            text: [
              `What ${organisation} pays ${store.branch_name} for ${periodText(period)}, spent there by members with their wallet or in the app:`,
              figures(store, fees),
              'Each payment is in the attached file.',
              period.kind !== 'asked' && SAME_MONEY,
            ]
              .filter(Boolean)
              .join('\n\n'),
            attachments: attachReport(
              LINE_REPORT,
              { rows: lines, undecided: 0 },
              {
                ...paper,
                branch: store.branch_name,
                notes: [figures(store, fees).replaceAll('\n', ' · ')],
              },
            ),
          }
        },
      }),
    )
  if (!fees.extra_recipient) return ofStores
  const copy: Statement = {
    recipientId: customerId,
    name: organisation,
    to: fees.extra_recipient,
    write: async () => ({
      subject: subject(organisation),
      text: [
        `What ${organisation} pays ${counted(stores.length, 'store')} for ${periodText(period)}:`,
        `Gross: ${money(addUp(stores).gross)}\nNet payable: ${money(addUp(stores).net_payable)}`,
        'The stores are in the attached file.',
      ].join('\n\n'),
      attachments: attachReport(
        STORE_REPORT,
        { rows: stores, undecided: 0 },
        { ...paper, branch: undefined },
      ),
    }),
  }
  // The copy must stay last. Its recipientId is the customerId, and a row with that recipient
  // makes sendDueStatements pass over the company; written earlier, a run cut off halfway would
  // leave the remaining stores without their mail.
  return [...ofStores, copy]
}

/** Or a store would wait for both. */
const SAME_MONEY = 'Weekly summaries and monthly statements tell of the same money, which is paid once.'

/**
 * One wallet payment of R100 at 2.5% and R1 a payment gives fees of R2.50 and R1 and a net of
 * R96.50. The line breaks serve the mail; write turns them into dots for the notes of the attached
 * file.
 */
const figures = (store: StoreSettlement, { fee_percent, fee_fixed }: FeeSettings) =>
  [
    `App wallet: ${money(store.wallet_amount)} (${counted(store.wallet_count, 'payment')})`,
    `App orders: ${money(store.order_amount)} (${counted(store.order_count, 'payment')})`,
    `Gross: ${money(store.gross)}`,
    `Handling fee, ${fee_percent}%: ${money(store.fee_percent_amount)}`,
    `Processing fee, ${money(fee_fixed)} a payment: ${money(store.fee_fixed_amount)}`,
    `Net payable: ${money(store.net_payable)}`,
  ].join('\n')
