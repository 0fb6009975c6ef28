import type { CentreReply } from '../app/appOperations'
import { firstName, lastDigits } from './memberInFiles'
import { fileMoment, textTable } from './orderFiles'

export type Settlement = CentreReply<'settlement'>
export type SettlementLine = CentreReply<'settlement_lines'>['lines'][number]

export const KIND_LABELS = { wallet: 'App wallet', app_order: 'App order' } as const

const LINE_COLUMNS = ['Store', 'Date', 'Type', 'Member', 'Phone', 'Reference', 'Amount'] as const

const lineCells = (line: SettlementLine): string[] => [
  line.branch_name || 'Unassigned',
  fileMoment(line.occurred_at),
  KIND_LABELS[line.kind],
  firstName(line.patron_name) || '—',
  lastDigits(line.patron_phone) || '—',
  line.reference || '—',
  line.amount.toFixed(2),
]

const storeCells = (store: Settlement['branches'][number], written: (amount: number) => string): string[] => [
  store.branch_name,
  written(store.wallet_amount),
  written(store.order_amount),
  written(store.gross),
  written(store.fee_percent_amount),
  written(store.fee_fixed_amount),
  written(store.fee_total),
  written(store.net_payable),
]

const rand = (amount: number) => `R ${amount.toFixed(2)}`

export interface SettlementFile {
  from: string
  to: string
  settlement: Settlement
  lines: readonly SettlementLine[]
}

const fileName = ({ from, to }: SettlementFile, ending: string) => `app-settlement-${from}-to-${to}.${ending}`

/** The sheets of the workbook, by their names. */
export function settlementSheets({ settlement: { branches, settings }, lines }: SettlementFile) {
  const stores = [
    'Store',
    'Wallet redeemed',
    'App orders',
    'Gross',
    `Fee ${settings.fee_percent}%`,
    'Processing fee',
    'Total fees',
    'Net payable',
  ]
  return {
    Redemptions: [[...LINE_COLUMNS], ...lines.map(lineCells)],
    Settlement: [stores, ...branches.map((store) => storeCells(store, (amount) => amount.toFixed(2)))],
  }
}

export async function saveSettlementExcel(file: SettlementFile): Promise<void> {
  const { utils, writeFile } = await import('@e965/xlsx')
  const book = utils.book_new()
  for (const [name, rows] of Object.entries(settlementSheets(file))) {
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows), name)
  }
  writeFile(book, fileName(file, 'xlsx'))
}

export async function saveSettlementPdf(file: SettlementFile): Promise<void> {
  const [{ drawReport }, { generationTime }] = await Promise.all([
    import('@/frame/output/drawReport'),
    import('@/frame/output/paperLook'),
  ])
  const { totals, branches, settings } = file.settlement
  const figures = [
    'Wallet',
    'App orders',
    'Gross',
    `Fee ${settings.fee_percent}%`,
    'Processing',
    'Total fees',
    'Net payable',
  ]
  const stores = branches.map((store) => storeCells(store, rand))
  const paper = drawReport({
    meta: {
      title: 'App settlement statement',
      subtitle: `Gross ${rand(totals.gross)} · fees ${rand(totals.fee_total)} · net payable ${rand(totals.net_payable)}`,
      period: `${file.from} to ${file.to}`,
      generatedAt: generationTime(),
    },
    parts: [
      { heading: 'Settlement by store', table: textTable(['Store', ...figures], stores, figures) },
      { heading: 'Redemptions', table: textTable(LINE_COLUMNS, file.lines.map(lineCells), ['Amount']) },
    ],
  })
  paper.save(fileName(file, 'pdf'))
}
