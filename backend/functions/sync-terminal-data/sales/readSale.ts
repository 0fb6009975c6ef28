import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import type { RefundDetails } from '../refunds/refundDetails'
import { jsonRows } from '../rows'

/** A line of a stored sale, with what has come back of it. */
export interface StoredLine {
  id: string
  /** The combo's line, for what was chosen for it: that comes back with the combo. */
  part_of: string | null
  product_id: string | null
  combo_id: string | null
  name: string
  /** In single units, also of packs. */
  quantity: number
  unit_price: number
  subtotal: number
  /** What the customer paid for the line, after all discounts. */
  paid: number
  returned: number
  /** What was given back for what has returned. */
  refunded: number
  vat_type: string | null
  unit: string | null
  tracking_mode: string | null
  barcode: string | null
}

/** Its voucher's code is money to whoever reads it: `resume_refund` gives it, with somebody's leave. */
export interface StoredRefund extends Omit<RefundDetails, 'voucher'> {
  voucher: Omit<NonNullable<RefundDetails['voucher']>, 'code'> | null
}

/** A paid or voided sale with all that a receipt, a refund or a correction needs. */
export default terminalAction({
  fields: z.object({ saleId: z.uuid() }),
  async run({ sql, fields, place }) {
    const [sale] = await jsonRows<Row<'sales'>>(
      sql,
      `select * from sales where id = $1 and branch_id = $2 and payment_status <> 'pending'`,
      [fields.saleId, place.branchId],
    )
    if (!sale) throw new Refusal('This sale is not known at this branch.', { code: 'INVALID' })
    const ofSale = <Found>(query: string) => jsonRows<Found>(sql, query, [sale.id])
    const refunds = await ofSale<{ refund: RefundDetails }>(
      `select internal.refund_details(id) as refund from refunds where original_sale_id = $1 order by created_at`,
    )
    const [buyer = null] = await ofSale<Pick<Row<'fin_customers'>, 'name' | 'address' | 'vat_number'>>(
      `select client.name, client.address, client.vat_number
       from sales join fin_customers as client on client.id = patron_id where sales.id = $1`,
    )
    return {
      sale,
      /** Null for a member, and where nobody was named. */
      buyer,
      lines: await ofSale<StoredLine>('select * from internal.refundable_lines($1) order by place'),
      payments: await ofSale<Pick<Row<'pos_payments'>, 'id' | 'payment_method' | 'amount' | 'tendered'>>(
        'select id, payment_method, amount, tendered from pos_payments where sale_id = $1 order by created_at, id',
      ),
      units: await ofSale<Pick<Row<'stock_units'>, 'id' | 'product_id' | 'serial_number' | 'unit_number'>>(
        `select id, product_id, serial_number, unit_number from stock_units where sale_id = $1 and status = 'sold'`,
      ),
      /** Whose goods came back in this very sale. */
      paidRefunds: await ofSale<
        Pick<Row<'refunds'>, 'id' | 'refund_number' | 'reason'> & { order_number: string | null }
      >(
        `select refunds.id, refund_number, reason, order_number
         from refunds left join sales on sales.id = original_sale_id where paid_sale_id = $1 order by refunds.created_at`,
      ),
      refunds: refunds.map(({ refund: { voucher, ...refund } }): StoredRefund => {
        const { code: _, ...slip } = voucher ?? { code: null }
        return { ...refund, voucher: voucher && (slip as StoredRefund['voucher']) }
      }),
    }
  },
})
