import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Info, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Dialog, DialogBody, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { Facts } from '@/ui/Facts'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { SearchSelect, type SearchSelectProps } from '@/ui/SearchSelect'
import { Textarea } from '@/ui/Textarea'
import { type Supplier, type SupplierSource, supplierSchema, USUAL_TERMS } from './suppliers'

interface SupplierPickerProps extends Omit<SearchSelectProps<string>, 'options' | 'onCreate'> {
  source: SupplierSource
  value: string | null
  onValueChange: (id: string) => void
}

/** Chooses who delivers, and writes down somebody new without leaving the document. */
export function SupplierPicker({ source, value, onValueChange, ...props }: SupplierPickerProps) {
  const client = useQueryClient()
  const {
    data: suppliers = [],
    error,
    isSuccess,
  } = useQuery({ queryKey: source.queryKey, queryFn: source.read })
  const [newName, setNewName] = useState<string | null>(null)
  /** Whose details are looked at. */
  const [shownId, show] = useState<string | null>(null)
  const shown = suppliers.find(({ id }) => id === shownId)
  const chosen = suppliers.find(({ id }) => id === value)

  return (
    <div className="flex gap-2">
      <SearchSelect
        placeholder={error ? 'The suppliers could not be read' : 'Select supplier...'}
        {...props}
        options={optionsOf(suppliers)}
        value={value}
        onValueChange={onValueChange}
        onDetails={show}
        searchLabel="Search by name, email, account #..."
        nothingFound="No suppliers found"
        onCreate={setNewName}
        newLabel={isSuccess ? 'Create new supplier' : undefined}
        createsUnnamed
      />
      {chosen && !props.disabled && (
        <Button size="icon" variant="ghost" aria-label="Clear supplier" onClick={() => onValueChange('')}>
          <X />
        </Button>
      )}
      {chosen && (
        <Button
          size="icon"
          variant="outline"
          aria-label={`Details of ${chosen.name}`}
          onClick={() => show(chosen.id)}
        >
          <Info />
        </Button>
      )}
      <Dialog open={shown !== undefined} onOpenChange={(open) => open || show(null)}>
        <DialogContent aria-describedby={undefined}>
          <DialogHeader>
            <DialogTitle>{shown?.name}</DialogTitle>
          </DialogHeader>
          <DialogBody>{shown && <SupplierDetails supplier={shown} />}</DialogBody>
          <DialogFooter>
            <Button variant="outline" onClick={() => show(null)}>
              Close
            </Button>
            {shown && shown.id !== value && (
              <Button
                onClick={() => {
                  onValueChange(shown.id)
                  show(null)
                }}
              >
                Select Supplier
              </Button>
            )}
          </DialogFooter>
        </DialogContent>
      </Dialog>
      <FormDialog open={newName !== null} onClose={() => setNewName(null)}>
        <NewSupplierForm
          source={source}
          name={newName ?? ''}
          onCreated={(supplier) => {
            client.setQueryData<Supplier[]>(source.queryKey, (known = []) => [...known, supplier])
            onValueChange(supplier.id)
          }}
        />
      </FormDialog>
    </div>
  )
}

/** Who got the last orders stands first too, and all are in their place. */
function optionsOf(suppliers: readonly Supplier[]) {
  const recent = suppliers.filter(({ is_recent }) => is_recent)
  return [
    ...recent.map((supplier) => ({ ...optionOf(supplier), group: 'Recent', isShortcut: true })),
    ...suppliers.map((supplier) => ({
      ...optionOf(supplier),
      group: `All Suppliers (${suppliers.length})`,
    })),
  ]
}

const optionOf = ({ id, name, account_number, contact_person, email, payment_terms }: Supplier) => ({
  value: id,
  label: name,
  aside: account_number || payment_terms || undefined,
  under: [account_number, contact_person, payment_terms].filter(Boolean).join(' • ') || undefined,
  words: [account_number, contact_person, email].filter(Boolean).join(' '),
})

function SupplierDetails({ supplier }: { supplier: Supplier }) {
  const facts = [
    { label: 'Contact', value: supplier.contact_person },
    { label: 'Email', value: supplier.email },
    { label: 'Phone', value: supplier.phone },
    { label: 'Address', value: supplier.address },
    { label: 'Account #', value: supplier.account_number },
    { label: 'VAT', value: supplier.vat_number },
    { label: 'Payment Terms', value: supplier.payment_terms },
    { label: 'Notes', value: supplier.notes },
  ].filter(({ value }) => value)
  return facts.length > 0 ? <Facts facts={facts} /> : <p>No additional details on file.</p>
}

interface NewSupplierFormProps {
  source: SupplierSource
  name: string
  onCreated: (supplier: Supplier) => void
}

function NewSupplierForm({ source, name, onCreated }: NewSupplierFormProps) {
  const form = useRecordForm({
    schema: supplierSchema,
    record: { name, payment_terms: USUAL_TERMS },
    save: source.create,
    success: ({ name }) => `Supplier "${name}" created`,
    onSaved: onCreated,
    refresh: ['fin_suppliers'],
  })
  const { control } = form
  return (
    <RecordForm form={form} title="New Supplier" saveLabel="Create Supplier" savingLabel="Creating...">
      <FormField control={control} name="name" label="Company Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Fresh Foods Distributors" />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="contact_person" label="Contact Person">
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Thandi Mokoena" />}
        </FormField>
        <FormField control={control} name="account_number" label="Account Number">
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. ACC-001" />}
        </FormField>
        <FormField control={control} name="email" label="Email">
          {(field) => (
            <Input {...field} type="email" autoComplete="off" placeholder="orders@supplier.co.za" />
          )}
        </FormField>
        <FormField control={control} name="phone" label="Phone">
          {(field) => <Input {...field} type="tel" autoComplete="off" placeholder="+27 11 123 4567" />}
        </FormField>
        <FormField control={control} name="vat_number" label="VAT Number">
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. 4123456789" />}
        </FormField>
        <FormField control={control} name="payment_terms" label="Payment Terms">
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. 30 days" />}
        </FormField>
      </div>
      <FormField control={control} name="address" label="Address">
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. 123 Main Road, Cape Town" />}
      </FormField>
      <FormField control={control} name="website" label="Website">
        {(field) => <Input {...field} autoComplete="off" placeholder="www.supplier.co.za" />}
      </FormField>
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} placeholder="Delivery days, minimum order, etc." />}
      </FormField>
    </RecordForm>
  )
}
