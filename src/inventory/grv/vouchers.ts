import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { updateExpected } from '@/core/writes'
import { timeDocumentNumber } from '@/shared/ids'
import { roundCents } from '@/shared/money'
import { sastDateString } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { askAtDesk } from '../easy-grv/deliveryDesk'
import type { ReceivableLine } from './capture'

const LISTED =
  'id, grv_number, supplier_invoice_number, status, created_at, updated_at, received_date, supplier_id, tenant_id, branch_id, branches(name), fin_suppliers(name)' as const

const listed = ({ tenantId, branchId }: PartialPlace, statuses: string[]) => {
  const query = backendClient.from('grv_headers').select(LISTED).in('status', statuses)
  return branchId ? query.eq('branch_id', branchId) : query.eq('tenant_id', tenantId ?? '')
}

/** Vouchers on which somebody still works, of all suppliers or of one. */
export const openVouchersOf =
  (place: PartialPlace, supplierId = '') =>
  () => {
    const open = listed(place, ['draft', 'received'])
    return supplierId ? open.eq('supplier_id', supplierId) : open
  }

export const closedVouchersOf = (place: PartialPlace) => () => listed(place, ['posted', 'cancelled'])

export async function readVoucher(id: string) {
  const { data } = await backendClient
    .from('grv_headers')
    .select(
      '*, branches(name), fin_suppliers(name), purchase_orders(id, po_number, supplier_id), lines:grv_lines(*, products(tracking_mode))',
    )
    .eq('id', id)
    .order('sort_order', { referencedTable: 'lines' })
    .maybeSingle()
    .throwOnError()
  return data
}

export type Voucher = NonNullable<Awaited<ReturnType<typeof readVoucher>>>

/** What comes into the stock: a line without a product, or without goods, doesn't. */
export const receivableOf = ({ lines }: Voucher): ReceivableLine[] =>
  lines.flatMap(({ id, product_id, product_name, products, ...line }) =>
    product_id && (line.quantity_received || line.free_qty)
      ? [
          {
            id,
            product_id,
            product_name,
            quantity_received: line.quantity_received ?? 0,
            free_qty: line.free_qty ?? 0,
            unit_cost: line.unit_cost ?? 0,
            tracking_mode: products?.tracking_mode ?? null,
          },
        ]
      : [],
  )

export const TAX_CODES = [
  { value: 'Standard', label: 'Standard', rate: '15%' },
  { value: 'Zero', label: 'Zero-Rated', rate: '0%' },
  { value: 'Exempt', label: 'Exempt', rate: '' },
]

/** What a code stands for. The supplier's paper may say something else. */
export const vatPercentOf = (taxCode: string | null) => (taxCode === 'Zero' || taxCode === 'Exempt' ? 0 : 15)

const amount = z.nullable(z.number())

const or0 = (value: number | null) => value ?? 0

export const voucherSchema = z.object({
  branch_id: z.string().check(z.minLength(1, 'Choose the receiving branch')),
  supplier_id: z.string().check(z.minLength(1, 'Please select a supplier')),
  supplier_invoice_number: z.string(),
  purchase_order_id: z.string(),
  received_date: z.string(),
  freight_amount: amount,
  notes: z.string(),
  lines: z.array(
    z.object({
      id: z.string(),
      product_id: z.string(),
      product_name: z.string(),
      quantity_ordered: amount,
      quantity_received: amount,
      free_qty: amount,
      unit_cost: amount,
      discount_percent: amount,
      trade_disc: amount,
      rebate_disc: amount,
      other_disc: amount,
      tax_code: z.string(),
      vat_rate: amount,
      pack_quantity: amount,
      /** How it was captured. It stands in no field, but a save writes all lines anew. */
      notes: z.string(),
    }),
  ),
})

export type VoucherValues = z.output<typeof voucherSchema>
export type VoucherLine = VoucherValues['lines'][number]

export const EMPTY_LINE: Omit<VoucherLine, 'id'> = {
  product_id: '',
  product_name: '',
  quantity_ordered: null,
  quantity_received: 1,
  free_qty: null,
  unit_cost: 0,
  discount_percent: null,
  trade_disc: null,
  rebate_disc: null,
  other_disc: null,
  tax_code: 'Standard',
  vat_rate: vatPercentOf('Standard'),
  pack_quantity: null,
  notes: '',
}

export const NEW_VOUCHER = () => ({ received_date: sastDateString() })

/** What the supplier still owes. */
export const backorderOf = ({
  quantity_ordered,
  quantity_received,
}: Pick<VoucherLine, 'quantity_ordered' | 'quantity_received'>) =>
  Math.max(Math.round((or0(quantity_ordered) - or0(quantity_received)) * 1e4) / 1e4, 0)

type Costed = Pick<
  VoucherLine,
  'quantity_received' | 'unit_cost' | 'discount_percent' | 'trade_disc' | 'rebate_disc' | 'other_disc'
> & { tax_code: string | null; vat_rate?: number | null }

const vatPercentOfLine = ({ vat_rate, tax_code }: Pick<Costed, 'vat_rate' | 'tax_code'>) =>
  vat_rate ?? vatPercentOf(tax_code)

/** What a line comes to: the percentage first, then the amounts, and never below nothing. What goes back stands below zero. */
export function lineTotals(line: Costed) {
  const quantity = or0(line.quantity_received)
  const gross = Math.abs(quantity) * or0(line.unit_cost)
  const discounts = or0(line.trade_disc) + or0(line.rebate_disc) + or0(line.other_disc)
  const worth = Math.max(gross * (1 - or0(line.discount_percent) / 100) - discounts, 0)
  const net = quantity < 0 ? -worth : worth
  const tax = (net * vatPercentOfLine(line)) / 100
  return { net: roundCents(net), tax: roundCents(tax), total: roundCents(net + tax) }
}

export function voucherTotals(lines: readonly Costed[], freight: number | null) {
  const sum = (of: (line: Costed) => number) => roundCents(lines.reduce((all, line) => all + of(line), 0))
  const net = sum((line) => lineTotals(line).net)
  const tax = sum((line) => lineTotals(line).tax)
  return {
    trade: sum(({ trade_disc }) => or0(trade_disc)),
    rebate: sum(({ rebate_disc }) => or0(rebate_disc)),
    other: sum(({ other_disc }) => or0(other_disc)),
    freight: or0(freight),
    net,
    tax,
    total: roundCents(net + tax + or0(freight)),
  }
}

/** Voucher and lines in one step, only while it is as the user saw it. */
export const saveVoucher =
  (voucher: Voucher | null) =>
  ({ id, values }: RecordChange<VoucherValues>) =>
    askAtDesk({ branchId: voucher?.branch_id ?? values.branch_id, staffId: null }, 'save_goods_in', {
      id,
      number: voucher?.grv_number ?? timeDocumentNumber('GRV'),
      supplierId: values.supplier_id,
      reference: values.supplier_invoice_number,
      purchaseOrderId: values.purchase_order_id || null,
      receivedDate: values.received_date || null,
      notes: values.notes,
      freightAmount: values.freight_amount,
      seenAt: voucher?.updated_at,
      lines: values.lines
        .filter(({ product_id, product_name }) => product_id || product_name.trim())
        .map((line) => ({
          id: line.id,
          productId: line.product_id || null,
          name: line.product_name,
          quantity: or0(line.quantity_received),
          quantityOrdered: line.quantity_ordered,
          freeQty: line.free_qty,
          unitCost: or0(line.unit_cost),
          discountPercent: line.discount_percent,
          tradeDisc: line.trade_disc,
          rebateDisc: line.rebate_disc,
          otherDisc: line.other_disc,
          taxCode: line.tax_code,
          packQuantity: line.pack_quantity,
          note: line.notes || null,
          vatRate: vatPercentOfLine(line),
        })),
    })

type Row = Pick<Voucher, 'id' | 'status'>

export const postVoucher = ({ id }: Row) =>
  updateExpected('grv_headers', id, { status: 'received' }, { status: 'posted' })
