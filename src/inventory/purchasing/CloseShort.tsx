/*
 * Asks for a reason and then closes the open balance of one order line. The parent holds the
 * chosen line: handing it over opens the dialog, and null closes it. ReasonForm is mounted only
 * while there is a line, so it never has to deal with null, and its save passes the line's id and
 * the reason to closeShort.
 */
import { figure } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { OutstandingLine } from './OutstandingOnOrder'
import { closeShort } from './purchaseOrders'

interface CloseShortProps {
  line: OutstandingLine | null
  onClose: () => void
}

/** Stops waiting for what a supplier will not deliver. */
export const CloseShort = ({ line, onClose }: CloseShortProps) => (
  <FormDialog open={line !== null} onClose={onClose}>
    {line && <ReasonForm line={line} />}
  </FormDialog>
)

/**
 * Trimming comes before the length check, so a reason of three spaces becomes empty and is
 * refused.
 */
const schema = z.object({ reason: z.string().check(z.trim(), z.minLength(1, 'A reason is required')) })

function ReasonForm({ line }: { line: OutstandingLine }) {
  const form = useRecordForm({
    schema,
    record: {},
    // The id comes from the line shown in the dialog; the form itself holds nothing but the
    // reason.
    save: ({ values }) => closeShort(line.id, values.reason),
    success: 'Outstanding balance closed',
    refresh: ['outstanding_on_order', 'purchase_orders'],
  })
  return (
    <RecordForm
      form={form}
      title="Close outstanding balance"
      saveLabel="Close short"
      savingLabel="Closing..."
    >
      <p>
        {line.po_number} — {line.description}: stop expecting <strong>{figure(line.outstanding)}</strong> of{' '}
        {figure(line.quantity)}.
      </p>
      <FormField control={form.control} name="reason" label="Reason (required)">
        {(field) => <Input {...field} placeholder="e.g. Supplier cannot supply balance" />}
      </FormField>
      <p className="text-muted-foreground text-xs">This decision is recorded in the audit log.</p>
    </RecordForm>
  )
}
