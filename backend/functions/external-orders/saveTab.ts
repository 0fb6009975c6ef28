import type { OrderLine } from '../../../src/sale/openOrder'
import type { Sql } from '../../db/database'
import type { Place } from '../runtime/terminals'

interface OrderedTab {
  id: string
  /** "delivery"; whatever else it says, the customer comes for his goods. */
  fulfilment: string | null
  header: object
  lines: readonly OrderLine[]
  /** What the kitchen has yet to hear of. */
  send: readonly OrderLine[]
}

/** Opens a tab for what somebody has ordered elsewhere, and gives the id of its sale. */
export async function saveTab(
  sql: Sql,
  { branchId, terminalId }: Pick<Place, 'branchId' | 'terminalId'>,
  { id, fulfilment, header, lines, send }: OrderedTab,
): Promise<string> {
  const { rows } = await sql.query<{ saleId: string }>(
    `select internal.save_order($1, $2, $3) #>> '{order,sale,id}' as "saleId"`,
    [
      branchId,
      terminalId,
      JSON.stringify({
        id,
        revision: 1,
        header: { order_type: fulfilment === 'delivery' ? 'delivery' : 'takeaway', ...header },
        lines: lines.map((line) => ({ key: line.key, by: line.quantity, line })),
        send: send.map(({ key }) => key),
      }),
    ],
  )
  return rows[0]!.saleId
}
