/*
 * Shows one goods received voucher, as an editable form while it is new or a draft and as plain
 * facts after that. The outer component holds the captured serials and batches, and the inner one
 * holds the form and is rebuilt whenever the voucher comes back with another updated_at. Goods
 * reach the lines through PackEntry, and the totals follow the lines on screen before they are
 * saved. The status decides which actions are offered: a draft can be received or deleted, a
 * received voucher posted or voided, and a posted one voided.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { ProductChoice } from '@/catalogue/productChoices'
import { type BranchChoice, branchOptions } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { deleteRow } from '@/core/writes'
import { counted } from '@/shared/counted'
import { day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { SupplierPicker } from '@/suppliers/SupplierPicker'
import { suppliersOfCompany } from '@/suppliers/suppliers'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { type Fact, FactRow, Facts } from '@/ui/page/Facts'
import { FormLines } from '@/ui/record/FormLines'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { useMediaQuery } from '@/ui/useMediaQuery'
import { goodsInQuery } from '../easy-grv/deliveryDesk'
import { type Captures, hasCaptured } from './capture'
import { PackEntry } from './PackEntry'
import { printGrv } from './printGrv'
import { TraceabilityCapture } from './TraceabilityCapture'
import { usePosting } from './usePosting'
import { useVoucherReceipt } from './useVoucherReceipt'
import { VoidVoucher } from './VoidVoucher'
import { DRAFT_COLUMNS, ReceivedLines, WITH_DISCOUNTS } from './VoucherLines'
import {
  EMPTY_LINE,
  NEW_VOUCHER,
  receivableOf,
  saveVoucher,
  type Voucher,
  type VoucherLine,
  vatPercentOf,
  voucherSchema,
  voucherTotals,
} from './vouchers'

interface VoucherFormProps {
  /**
   * Null for a voucher that isn't saved yet.
   */
  voucher: Voucher | null
  branches: readonly BranchChoice[]
}

/** What was scanned for a delivery outlives a change of its voucher: nobody scans 200 serial numbers twice. */
export function VoucherForm(props: VoucherFormProps) {
  // Has to live above the keyed Form, since the state inside that one is lost each time the key
  // changes.
  const [captures, setCaptures] = useState<Captures>({})
  // A new updated_at mounts a fresh form, which starts from the stored values. A product still
  // waiting and the choice to show discounts start anew with it, while captures are passed back
  // in.
  return <Form key={props.voucher?.updated_at} {...props} captures={captures} setCaptures={setCaptures} />
}

interface FormProps extends VoucherFormProps {
  captures: Captures
  setCaptures: (captures: Captures) => void
}

/** Beside the menu, all columns of a line fit. */
const ROOMY = '(min-width: 1560px)'

const REFRESHED = ['grv_headers']

/**
 * Holds what belongs to one stored state of the voucher. Fields and lines are in the form, and the
 * product waiting in PackEntry is kept beside them because it affects saving and receiving.
 */
function Form({ voucher, branches, captures, setCaptures }: FormProps) {
  const { context } = usePortalContext()
  const { user } = useAuth()
  const { close } = useOpenRecord()
  const [isVoiding, setVoiding] = useState(false)
  // Shown from the start if a stored line has a discount or an unusual VAT rate, so that figures
  // which change the totals aren't hidden on a narrow screen.
  const [discountsShown, showDiscounts] = useState(() => Boolean(voucher?.lines.some(isDiscounted)))
  // The hook has to stay on the left. On the right it would be skipped once discountsShown is
  // true, and React needs the same hooks in the same order on each render.
  const hasDiscounts = useMediaQuery(ROOMY) || discountsShown
  // Chosen in PackEntry but not added yet. It is kept here because it disables "Receive All" and
  // "Mark Received", which would otherwise go ahead without these goods.
  const [waiting, setWaiting] = useState<ProductChoice | null>(null)
  // A voucher that isn't saved yet counts as a draft.
  const isDraft = !voucher || voucher.status === 'draft'
  // Fits the stored voucher to the fields: a line without a product gets an empty id in place of
  // null, and the received date becomes date text. A new voucher takes the branch of the portal,
  // or else the one branch there is, or else none. hasMore tells the form about entries outside
  // its own fields, namely captures and a waiting product, which its own check for changes can't
  // see.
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

  const receipt = useVoucherReceipt()
  const posting = usePosting()
  // With the table name bound, mutate takes just the id. The record is closed after the delete, as
  // there is nothing left to show.
  const deletion = useSave(deleteRow.bind(null, 'grv_headers'), {
    success: 'GRV deleted',
    failure: 'Error',
    refresh: REFRESHED,
    onSaved: close,
  })

  // Comes from the stored voucher and not from the lines on screen. That is why the capture panel
  // below is hidden while the form has unsaved changes.
  const receivable = voucher ? receivableOf(voucher) : []

  /** All that was ordered has come: one press in place of a number for each line. */
  function receiveAll() {
    // Starts from the lines on screen, so other edits are kept. With 10 ordered and 4 received it
    // sets 10, while a line that was never ordered keeps the quantity it has.
    form.setValue(
      'lines',
      lines.map((line) => ({ ...line, quantity_received: line.quantity_ordered ?? line.quantity_received })),
      { shouldDirty: true },
    )
    // Saves at once, and must come after setValue so that the new quantities are the ones
    // submitted. It doesn't receive the voucher, which remains a press of its own.
    void form.submit()
  }

  async function remove() {
    const agreed = await confirm({
      title: 'Delete this GRV?',
      consequence: 'Are you sure you want to delete this GRV? This cannot be undone.',
      action: 'Delete',
      destructive: true,
    })
    // The voucher can't be null here, as "Delete" is in the menu for stored drafts alone.
    if (agreed) deletion.mutate(voucher!.id)
  }

  // Watching the lines renders this component again on each edit, which keeps the count and the
  // totals current. receiveAll above may use it, as it runs on a press, long after this line.
  const lines = (form.watch('lines') ?? []) as VoucherLine[]
  // Stops both draft actions while goods are still waiting in PackEntry, while a save is running
  // and while a receipt is under way.
  const isBusy = receipt.isPending || waiting !== null || form.isSaving
  // Follows the branch in the form, so another branch brings its own orders.
  const orders = useOpenOrders(voucher, form.watch('branch_id') as string)
  const supplierId = form.watch('supplier_id') as string
  const orderId = form.watch('purchase_order_id') as string
  // Does nothing if no order is chosen, so the form isn't marked as changed for nothing.
  const noOrder = () => orderId && form.setValue('purchase_order_id', '', { shouldDirty: true })
  // Freight is read from the field as well, so a new amount shows in the totals before it is
  // saved.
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
            <>
              <Button
                variant="outline"
                disabled={isBusy || voucher.lines.every(isAsOrdered)}
                onClick={receiveAll}
              >
                Receive All
              </Button>
              <Button disabled={isBusy} onClick={() => receipt.receive(voucher, captures)}>
                {receipt.isPending ? 'Receiving…' : 'Mark Received'}
              </Button>
            </>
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
              // Paper says what is stored: with old quantities beside new ones on the screen, it would be taken for these.
              disabled: form.isDirty,
              // Printing runs outside any save, so its failure has to be caught here to reach the
              // user.
              onSelect: () => printGrv(voucher).catch(notify.error),
            },
          voucher?.status === 'draft' && { label: 'Delete', onSelect: remove, destructive: true },
          voucher &&
            ['received', 'posted'].includes(voucher.status) && {
              label: 'Void…',
              // Just opens the dialog. The voucher is cancelled there, once a reason has been
              // given.
              onSelect: () => setVoiding(true),
              destructive: true,
            },
        ]}
      >
        {isDraft ? (
          <div className="grid gap-4 py-4 sm:grid-cols-3">
            <FormField control={control} name="branch_id" label="Branch" required>
              {(field) => (
                <Select
                  {...field}
                  disabled={voucher !== null}
                  onValueChange={(id) => {
                    // The field's own handler is replaced by this one, so it has to be called here
                    // or the form wouldn't learn of the new branch.
                    field.onValueChange(id)
                    // The orders on offer belong to a branch, so one chosen for the old branch
                    // can't stay.
                    noOrder()
                  }}
                  placeholder="Select branch"
                  options={branchOptions(branches)}
                />
              )}
            </FormField>
            <FormField control={control} name="supplier_id" label="Supplier" required>
              {(field) => (
                <SupplierPicker
                  {...field}
                  source={suppliersOfCompany(context.tenantId ?? '', form.watch('branch_id') as string)}
                  onValueChange={(id) => {
                    // Called by hand for the same reason as in the branch field above.
                    field.onValueChange(id)
                    // Keeps the order if it is still on offer and fits the new supplier. An order
                    // from supplier A is dropped on a change to supplier B, while one that names
                    // no supplier stays.
                    if (!orders.some((order) => order.id === orderId && isFrom(order, id))) noOrder()
                  }}
                />
              )}
            </FormField>
            <FormField control={control} name="supplier_invoice_number" label="Supplier Invoice Number">
              {(field) => <Input {...field} autoComplete="off" />}
            </FormField>
            <FormField control={control} name="purchase_order_id" label="Against PO (optional)">
              {(field) => (
                <Select
                  {...field}
                  options={[
                    { value: '', label: 'No PO' },
                    ...orders
                      .filter((order) => isFrom(order, supplierId))
                      .map(({ id, po_number }) => ({ value: id, label: po_number ?? 'No number' })),
                  ]}
                />
              )}
            </FormField>
            <FormField control={control} name="received_date" label="GRV Date">
              {(field) => <DateField {...field} />}
            </FormField>
            <FormField
              control={control}
              name="freight_amount"
              label="Freight / Delivery Cost (split across all lines)"
            >
              {(field) => <NumberField {...field} min={0} placeholder="0.00" />}
            </FormField>
            <FormField control={control} name="notes" label="Notes" className="sm:col-span-3">
              {(field) => <Textarea {...field} rows={1} className="min-h-0" />}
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
        {isDraft ? (
          <FormLines
            control={control}
            name="lines"
            empty={EMPTY_LINE}
            columns={hasDiscounts ? WITH_DISCOUNTS : DRAFT_COLUMNS}
          />
        ) : (
          <ReceivedLines lines={voucher.lines} />
        )}
        <div className="flex flex-wrap items-start gap-3">
          <p className="py-1 text-muted-foreground">
            {lines.length > 0 || !isDraft
              ? counted(lines.length, 'item')
              : 'No items yet. Add items above or use Scan Invoice.'}
          </p>
          {!hasDiscounts && isDraft && (
            <Button variant="ghost" size="sm" onClick={() => showDiscounts(true)}>
              Show discounts and VAT %
            </Button>
          )}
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
        </div>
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

/**
 * Null and 0 both count as no discount. The VAT rate counts if it differs from that of the tax
 * code: with a code that gives 15, a line at 15 is ordinary, and one at 0 or null makes the
 * columns show.
 */
const isDiscounted = (line: Voucher['lines'][number]) =>
  Boolean(line.discount_percent || line.trade_disc || line.rebate_disc || line.other_disc) ||
  (line.vat_rate ?? 0) !== vatPercentOf(line.tax_code)

/**
 * A missing supplier on either side fits everything: with none chosen all orders are offered, and
 * an order without one is offered to each supplier.
 */
const isFrom = ({ supplier_id }: { supplier_id: string | null }, supplierId: string) =>
  !supplierId || !supplier_id || supplier_id === supplierId

/** Which orders a delivery may answer: without one, an order would wait for goods that have come. */
function useOpenOrders(voucher: Voucher | null, branchId: string) {
  // Without a branch there is nothing to ask for, so the query waits. enabled comes after the
  // spread so that it wins over a value from goodsInQuery.
  const { data } = useQuery({ ...goodsInQuery({ branchId, staffId: null }), enabled: branchId !== '' })
  // Empty while the orders load, and also while no branch is chosen.
  const open = data?.orders ?? []
  // The order this voucher already answers may no longer be among the open ones. It is then put
  // first, as the picker would otherwise have no option for the stored value. If it is still open
  // it isn't listed twice.
  const own = voucher?.purchase_orders
  return own && !open.some(({ id }) => id === own.id) ? [own, ...open] : open
}

/**
 * A line that wasn't ordered has nothing to catch up on and counts as done. A voucher with no
 * lines passes as well, because every is true for an empty list, so "Receive All" is disabled
 * there too.
 */
const isAsOrdered = ({ quantity_ordered, quantity_received }: Voucher['lines'][number]) =>
  quantity_ordered === null || quantity_ordered === quantity_received

/**
 * What is shown in place of the fields once the voucher is no longer a draft. The reason for a
 * void takes the place of the notes, and an empty invoice number gets a dash just as a null one
 * does.
 */
const factsOf = (voucher: Voucher): Fact[] => [
  { label: 'Branch', value: voucher.branches?.name ?? '—' },
  { label: 'Supplier', value: voucher.fin_suppliers?.name ?? '—' },
  { label: 'Supplier Invoice #', value: voucher.supplier_invoice_number || '—' },
  { label: 'Against PO', value: voucher.purchase_orders?.po_number ?? '—' },
  { label: 'Received', value: day(voucher.received_date) },
  { label: 'Freight', value: money(voucher.freight_amount ?? 0) },
  { label: 'Notes', value: voucher.void_reason ?? voucher.notes ?? '—' },
]
