/*
 * Cancels a voucher once a reason is given and records who did it in the audit log. The dialog
 * passes the voucher and the user to the form, whose save step makes two writes in turn, first to
 * grv_headers and then to audit_logs. No stock row is written by this code.
 */
import { backendClient } from '@/core/backendClient'
import { updateExpected } from '@/core/writes'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Textarea } from '@/ui/fields/Textarea'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { Voucher } from './vouchers'

/**
 * Trimmed before the check, so a reason of spaces alone is refused and the stored one has no
 * blanks around it.
 */
const schema = z.object({
  reason: z.string().check(z.trim(), z.minLength(1, 'Reason is required to void a document')),
})

interface VoidVoucherProps {
  /**
   * The status is needed as the expected state of the row, and the other columns go into the audit
   * entry.
   */
  voucher: Pick<Voucher, 'id' | 'grv_number' | 'status' | 'tenant_id' | 'branch_id'>
  open: boolean
  onClose: () => void
  userId: string | undefined
}

/** Takes a delivery back: its goods leave the stock, and the books say so. */
export function VoidVoucher({ open, onClose, ...props }: VoidVoucherProps) {
  // The refresh names orders and stock beside the vouchers, because a cancelled delivery can
  // change what those lists show.
  return (
    <FormDialog open={open} onClose={onClose} refresh={['grv_headers', 'stock_list', 'purchase_orders']}>
      <VoidForm {...props} />
    </FormDialog>
  )
}

function VoidForm({ voucher, userId }: Pick<VoidVoucherProps, 'voucher' | 'userId'>) {
  const form = useRecordForm({
    schema,
    record: {},
    // The voucher comes first: if its update fails, the await throws and no audit entry claims a
    // void that didn't happen.
    async save({ values: { reason } }) {
      // Hands over the status the voucher had when it was loaded as the expected one, beside the
      // new values.
      await updateExpected(
        'grv_headers',
        voucher.id,
        { status: voucher.status },
        {
          status: 'cancelled',
          voided_at: new Date().toISOString(),
          voided_by: userId,
          void_reason: reason,
        },
      )
      // The client reports a failed insert in its result and doesn't throw by itself. Without
      // throwOnError the form would announce success with no entry in the log.
      await backendClient
        .from('audit_logs')
        .insert({
          action_type: 'document_voided',
          table_name: 'grv_headers',
          record_id: voucher.id,
          customer_id: voucher.tenant_id,
          branch_id: voucher.branch_id,
          user_id: userId,
          new_data: { doc_type: 'grv', doc_number: voucher.grv_number, reason },
        })
        .throwOnError()
    },
    success: `Goods Received Voucher ${voucher.grv_number} voided`,
  })
  return (
    <RecordForm
      form={form}
      title={`Void Goods Received Voucher ${voucher.grv_number}`}
      subtitle="What it brought into the stock leaves it again. This can't be undone."
      saveLabel="Void document"
    >
      <FormField control={form.control} name="reason" label="Reason (required — recorded in the audit log)">
        {(field) => (
          <Textarea {...field} rows={3} placeholder="e.g. Duplicate capture, customer cancelled…" />
        )}
      </FormField>
    </RecordForm>
  )
}
