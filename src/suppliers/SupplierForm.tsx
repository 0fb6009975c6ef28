/*
 * Two forms for the same supplier record, a short one for buyers and a longer one for payers. Each
 * gives `useRecordForm` a schema, the first values and a way to save, then wraps `SupplierFields`
 * in a `RecordForm`, where `asks` picks the questions. A buyer's supplier is created through the
 * `SupplierSource`, which finds the book itself, while a creditor goes to the book that the caller
 * names.
 */
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { SupplierFields } from './SupplierFields'
import {
  ADDRESS,
  creditorSchema,
  newCreditorSchema,
  type Supplier,
  type SupplierBook,
  type SupplierRow,
  type SupplierSource,
  saveSupplier,
  supplierSchema,
} from './suppliers'
import { USUAL_TERMS } from './usual'

/** Their names stand in the list of invoices too. */
const SHOWN_IN = ['fin_suppliers', 'purchase_invoices']

interface NewSupplierFormProps {
  source: SupplierSource
  name: string
  onCreated: (supplier: Supplier) => void
}

/** For whoever buys. */
export function NewSupplierForm({ source, name, onCreated }: NewSupplierFormProps) {
  const form = useRecordForm({
    schema: supplierSchema,
    record: { name, payment_terms: USUAL_TERMS },
    save: source.create,
    success: ({ name }) => `Supplier "${name}" created`,
    onSaved: onCreated,
    refresh: SHOWN_IN,
  })
  return (
    <RecordForm form={form} title="New Supplier" saveLabel="Create Supplier" savingLabel="Creating...">
      <SupplierFields control={form.control} asks="buyer" needed={['name']} />
    </RecordForm>
  )
}

interface CreditorFormProps {
  book: SupplierBook
  /** Null for a new one, with the name that he was searched by. */
  creditor: SupplierRow | null
  /**
   * Used only where `creditor` is null; a stored record brings its own.
   */
  name?: string
}

/** For whoever pays the invoices. */
export function CreditorForm({ book, creditor, name }: CreditorFormProps) {
  // Whether there is a `creditor` decides schema, first values, wording and the required marks
  // together. A stored one needs only a name and may keep its old e-mail as it is; a new one must
  // also have the four details in `ADDRESS`.
  const form = useRecordForm({
    schema: creditor ? creditorSchema(creditor) : newCreditorSchema,
    record: creditor ?? { name, country: 'South Africa' },
    save: saveSupplier(book),
    success: creditor ? 'Creditor updated' : 'Creditor created',
    failure: 'Error',
    refresh: SHOWN_IN,
  })
  return (
    <RecordForm
      form={form}
      title={creditor ? 'Edit Creditor' : 'Add Creditor'}
      saveLabel={creditor ? 'Save Changes' : 'Create Creditor'}
    >
      <SupplierFields
        control={form.control}
        asks="payer"
        needed={creditor ? ['name'] : ['name', ...ADDRESS]}
      />
    </RecordForm>
  )
}
