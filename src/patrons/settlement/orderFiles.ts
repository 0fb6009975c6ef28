import type { CentreReply } from '../app/appOperations'

export type AppOrder = CentreReply<'orders'>['orders'][number]

export const handoffText = ({
  tillora_sale_id,
  sale_handoff_status,
}: Pick<AppOrder, 'tillora_sale_id' | 'sale_handoff_status'>): string =>
  tillora_sale_id ? sale_handoff_status || 'linked' : 'not linked'

export const fileMoment = (at: string | null): string => (at ? new Date(at).toLocaleString('en-ZA') : '—')

const COLUMNS = ['Store', 'Order', 'State', 'Payment', 'Total', 'Promised', 'Till hand-off'] as const

const cellsOf = (order: AppOrder): string[] => [
  order.branch_name || '—',
  order.order_number,
  order.state,
  order.payment_state,
  order.total.toFixed(2),
  fileMoment(order.promised_at),
  handoffText(order),
]

const fileName = (ending: string) => `app-orders-${new Date().toISOString().slice(0, 10)}.${ending}`

export async function saveOrdersExcel(orders: readonly AppOrder[]): Promise<void> {
  const { utils, writeFile } = await import('@e965/xlsx')
  const book = utils.book_new()
  utils.book_append_sheet(book, utils.aoa_to_sheet([[...COLUMNS], ...orders.map(cellsOf)]), 'App orders')
  writeFile(book, fileName('xlsx'))
}

export async function saveOrdersPdf(orders: readonly AppOrder[]): Promise<void> {
  const [{ drawReport }, { generationTime }] = await Promise.all([
    import('@/frame/output/drawReport'),
    import('@/frame/output/paperLook'),
  ])
  const cents = orders.reduce((sum, { total }) => sum + Math.round(total * 100), 0)
  const rows = orders.map(cellsOf)
  const paper = drawReport({
    meta: {
      title: 'App order reconciliation',
      subtitle: `${orders.length} orders · total R ${(cents / 100).toFixed(2)}`,
      generatedAt: generationTime(),
    },
    parts: [{ table: textTable(COLUMNS, rows, ['Total']) }],
  })
  paper.save(fileName('pdf'))
}

/** Cells that are written as they shall stand on paper. */
export const textTable = (
  labels: readonly string[],
  rows: readonly string[][],
  amounts: readonly string[],
) => ({
  columns: labels.map((label) => ({
    key: label,
    label,
    align: amounts.includes(label) ? ('right' as const) : ('left' as const),
  })),
  rows: rows.map((cells) => Object.fromEntries(labels.map((label, place) => [label, cells[place] ?? '']))),
})
