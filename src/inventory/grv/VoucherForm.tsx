import { useState } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import type { ProductChoice } from '@/catalogue/productChoices'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { deleteRow } from '@/core/writes'
import { counted } from '@/shared/counted'
import { day, figure, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/confirm'
import { DateField } from '@/ui/DateField'
import { type Fact, FactRow, Facts } from '@/ui/Facts'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { NumberField } from '@/ui/NumberField'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { Select } from '@/ui/Select'
import { State } from '@/ui/State'
import { Textarea } from '@/ui/Textarea'
import { notify } from '@/ui/toast'
import { SupplierPicker } from '../suppliers/SupplierPicker'
import { suppliersOfCompany } from '../suppliers/suppliers'
import { type Captures, captureProblem, hasCaptured } from './capture'
import { PackEntry } from './PackEntry'
import { printGrv } from './printGrv'
import { TraceabilityCapture } from './TraceabilityCapture'
import { usePosting } from './usePosting'
import { useReceipt } from './useReceipt'
import { VoidVoucher } from './VoidVoucher'
import {
  EMPTY_LINE,
  lineTotals,
  NEW_VOUCHER,
  saveVoucher,
  TAX_CODES,
  type Voucher,
  type VoucherLine,
  voucherSchema,
  voucherTotals,
} from './vouchers'

type AmountField = 'free_qty' | 'discount_percent' | 'trade_disc' | 'rebate_disc' | 'other_disc'

const amountColumn = (name: AmountField, label: string): LineColumn<VoucherLine> => ({
  name,
  label,
  width: 52,
  numeric: true,
  field: (field) => <NumberField {...field} min={0} trimZeros />,
})

const COLUMNS: LineColumn<VoucherLine>[] = [
  {
    name: 'product_id',
    label: 'Product',
    field: (field, line, change) => (
      <ProductSelect
        {...field}
        placeholder={line.product_name || 'Product'}
        onProduct={({ name, cost_excl }) =>
          // What was read from the supplier's paper keeps the price of the paper.
          change({
            product_name: name,
            unit_cost: (!line.product_id && line.unit_cost) || cost_excl || line.unit_cost,
          })
        }
      />
    ),
  },
  {
    name: 'quantity_received',
    label: 'Qty Recv',
    width: 64,
    numeric: true,
    field: (field) => <NumberField {...field} decimals={4} trimZeros />,
  },
  amountColumn('free_qty', 'Free'),
  {
    name: 'unit_cost',
    label: 'Unit Cost',
    width: 68,
    numeric: true,
    field: (field) => <NumberField {...field} min={0} decimals={4} trimZeros />,
  },
  amountColumn('discount_percent', 'Disc %'),
  amountColumn('trade_disc', 'Trade Disc'),
  amountColumn('rebate_disc', 'Rebate'),
  amountColumn('other_disc', 'Other'),
  {
    name: 'tax_code',
    label: 'Tax Code',
    width: 92,
    field: (field) => <Select {...field} options={TAX_CODES} />,
  },
  { label: 'Net Amount', width: 84, numeric: true, text: (line) => money(lineTotals(line).net) },
]

const isShort = ({
  quantity_ordered,
  quantity_received,
}: Pick<VoucherLine, 'quantity_ordered' | 'quantity_received'>) =>
  (quantity_ordered ?? 0) > (quantity_received ?? 0)

/** Only where less came than was ordered does anybody need to see both. */
const ORDERED: LineColumn<VoucherLine> = {
  label: 'Qty Ord',
  width: 52,
  numeric: true,
  text: (line) => (
    <span className={isShort(line) ? 'text-destructive' : undefined}>
      {figure(line.quantity_ordered ?? 0)}
    </span>
  ),
}
const WITH_ORDERED = COLUMNS.toSpliced(1, 0, ORDERED)

interface VoucherFormProps {
  voucher: Voucher | null
  branches: readonly { id: string; name: string }[]
}

/** What was scanned for a delivery outlives a change of its voucher: nobody scans 200 serial numbers twice. */
export function VoucherForm(props: VoucherFormProps) {
  const [captures, setCaptures] = useState<Captures>({})
  return <Form key={props.voucher?.updated_at} {...props} captures={captures} setCaptures={setCaptures} />
}

interface FormProps extends VoucherFormProps {
  captures: Captures
  setCaptures: (captures: Captures) => void
}

const REFRESHED = ['grv_headers']

function Form({ voucher, branches, captures, setCaptures }: FormProps) {
  const { context } = usePortalContext()
  const { user } = useAuth()
  const { close } = useOpenRecord()
  const [isVoiding, setVoiding] = useState(false)
  const [waiting, setWaiting] = useState<ProductChoice | null>(null)
  const isDraft = !voucher || voucher.status === 'draft'
  const form = useRecordForm({
    schema: voucherSchema,
    record: voucher
      ? {
          ...voucher,
          lines: voucher.lines.map((line) => ({ ...line, product_id: line.product_id ?? '' })),
          received_date: voucher.received_date ? sastDateString(voucher.received_date) : '',
        }
      : { ...NEW_VOUCHER(), branch_id: context.branchId ?? (branches.length === 1 ? branches[0]!.id : '') },
    save: saveVoucher(voucher),
    success: ({ number }) =>
      voucher ? 'GRV updated' : { title: 'Success', description: `GRV ${number} created` },
    failure: 'Error',
    refresh: REFRESHED,
    hasMore: isDraft && (hasCaptured(captures) || waiting !== null),
  })
  const { control } = form

  const desk = { branchId: voucher?.branch_id ?? '', staffId: null }
  const receipt = useReceipt(desk, () => notify.success('Success', { description: 'GRV marked as received' }))
  const posting = usePosting()
  const deletion = useSave(deleteRow.bind(null, 'grv_headers'), {
    success: 'GRV deleted',
    failure: 'Error',
    refresh: REFRESHED,
    onSaved: close,
  })

  const receivable = (voucher?.lines ?? []).flatMap(
    ({ products, quantity_received, free_qty, unit_cost, ...line }) =>
      line.product_id && (quantity_received || free_qty)
        ? [
            {
              id: line.id,
              product_id: line.product_id,
              product_name: line.product_name,
              quantity_received: quantity_received ?? 0,
              free_qty: free_qty ?? 0,
              unit_cost: unit_cost ?? 0,
              tracking_mode: products?.tracking_mode ?? null,
            },
          ]
        : [],
  )

  async function receive() {
    const problem = captureProblem(receivable, captures)
    if (problem) return notify.error(problem.title, { description: problem.text })
    const unknown = voucher!.lines.filter(({ product_id }) => !product_id)
    const agreed =
      unknown.length === 0 ||
      (await confirm({
        title: `${counted(unknown.length, 'line')} without a product`,
        consequence: `${unknown.map(({ product_name }) => product_name).join(', ')} will not come into stock, and a received voucher can’t be changed.`,
        action: 'Receive the rest',
      }))
    if (agreed) receipt.mutate({ grvId: voucher!.id, lines: receivable, captures })
  }

  async function remove() {
    const agreed = await confirm({
      title: 'Delete this GRV?',
      consequence: 'This cannot be undone.',
      action: 'Delete',
      destructive: true,
    })
    if (agreed) deletion.mutate(voucher!.id)
  }

  const lines = (form.watch('lines') ?? []) as VoucherLine[]
  const totals = voucherTotals(lines, form.watch('freight_amount') as number | null)
  return (
    <>
      <RecordForm
        form={form}
        title={voucher?.grv_number ?? 'New GRV'}
        subtitle={voucher && (voucher.fin_suppliers?.name ?? 'No supplier')}
        state={voucher && <State>{voucher.status}</State>}
        readOnly={!isDraft}
        saveLabel={voucher ? 'Save Changes' : 'Create GRV'}
        action={
          voucher?.status === 'draft' ? (
            <Button disabled={receipt.isPending || waiting !== null} onClick={receive}>
              {receipt.isPending ? 'Receiving…' : 'Mark Received'}
            </Button>
          ) : (
            voucher?.status === 'received' && (
              <Button disabled={posting.isPending} onClick={() => posting.mutate(voucher)}>
                Post
              </Button>
            )
          )
        }
        menu={[
          voucher &&
            voucher.lines.length > 0 && {
              label: 'Print',
              onSelect: () => printGrv(voucher).catch(notify.error),
            },
          voucher?.status === 'draft' && { label: 'Delete', onSelect: remove, destructive: true },
          voucher &&
            ['received', 'posted'].includes(voucher.status) && {
              label: 'Void…',
              onSelect: () => setVoiding(true),
              destructive: true,
            },
        ]}
      >
        {isDraft ? (
          <div className="grid gap-4 py-4 sm:grid-cols-3 xl:grid-cols-[1.1fr_1.6fr_1fr_1fr_1fr_1fr]">
            <FormField control={control} name="branch_id" label="Branch" required>
              {(field) => (
                <Select
                  {...field}
                  disabled={voucher !== null}
                  placeholder="Select branch"
                  options={branches.map(({ id, name }) => ({ value: id, label: name }))}
                />
              )}
            </FormField>
            <FormField control={control} name="supplier_id" label="Supplier" required>
              {(field) => <SupplierPicker {...field} source={suppliersOfCompany(context.tenantId ?? '')} />}
            </FormField>
            <FormField control={control} name="supplier_invoice_number" label="Supplier Invoice Number">
              {(field) => <Input {...field} autoComplete="off" />}
            </FormField>
            <FormField control={control} name="received_date" label="GRV Date">
              {(field) => <DateField {...field} />}
            </FormField>
            <FormField control={control} name="freight_amount" label="Freight (split across all lines)">
              {(field) => <NumberField {...field} min={0} placeholder="0.00" />}
            </FormField>
            <FormField control={control} name="notes" label="Notes">
              {(field) => <Textarea {...field} rows={1} />}
            </FormField>
          </div>
        ) : (
          <FactRow facts={factsOf(voucher)} />
        )}
        {isDraft && (
          <PackEntry
            product={waiting}
            onProduct={setWaiting}
            onLine={(line) => form.setValue('lines', [...lines, line], { shouldDirty: true })}
          />
        )}
        <FormLines
          control={control}
          name="lines"
          empty={EMPTY_LINE}
          columns={voucher?.lines.some(isShort) ? WITH_ORDERED : COLUMNS}
        />
        <Facts
          className="ml-auto w-full max-w-xs"
          facts={[
            { label: 'Trade Discount', value: money(totals.trade) },
            { label: 'Rebate Discount', value: money(totals.rebate) },
            { label: 'Other Discount', value: money(totals.other) },
            { label: 'Freight', value: money(totals.freight) },
            { label: 'Net Amount', value: money(totals.net) },
            { label: 'Tax', value: money(totals.tax) },
            { label: 'Invoice Total', value: <b>{money(totals.total)}</b> },
          ]}
        />
        {voucher?.status === 'draft' && !form.isDirty && (
          <TraceabilityCapture lines={receivable} captures={captures} onChange={setCaptures} />
        )}
      </RecordForm>
      {voucher && (
        <VoidVoucher voucher={voucher} open={isVoiding} onClose={() => setVoiding(false)} userId={user?.id} />
      )}
    </>
  )
}

const factsOf = (voucher: Voucher): Fact[] => [
  { label: 'Branch', value: voucher.branches?.name ?? '—' },
  { label: 'Supplier', value: voucher.fin_suppliers?.name ?? '—' },
  { label: 'Supplier Invoice #', value: voucher.supplier_invoice_number || '—' },
  { label: 'Received', value: day(voucher.received_date) },
  { label: 'Freight', value: money(voucher.freight_amount ?? 0) },
  { label: 'Notes', value: voucher.void_reason ?? voucher.notes ?? '—' },
]
