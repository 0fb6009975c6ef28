/*
 * Lets a buyer choose a supplier, look up his details and add a new one on the spot. One query
 * reads the list from the given source, and the select, the two buttons and the details dialog all
 * work from it. The choice itself belongs to the caller: ids go in through `value` and out through
 * `onValueChange`. The component's own state says only whose details are open and whether the form
 * for a new supplier is.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Info, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { SearchSelect, type SearchSelectProps } from '@/ui/fields/SearchSelect'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { FormDialog } from '@/ui/record/FormDialog'
import type { BuyersDetail } from './SupplierFields'
import { NewSupplierForm } from './SupplierForm'
import type { Supplier, SupplierSource } from './suppliers'

/**
 * `options` and `onCreate` are left out because the picker supplies them itself. Of the rest, a
 * caller's `placeholder` replaces the one below, since the props are spread after it.
 */
interface SupplierPickerProps extends Omit<SearchSelectProps<string>, 'options' | 'onCreate'> {
  source: SupplierSource
  value: string | null
  /**
   * Gets an empty string when the choice is cleared.
   */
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
  // Null keeps the form closed, while an empty string opens it without a name. That is why `open`
  // compares with null instead of testing for a filled string.
  const [newName, setNewName] = useState<string | null>(null)
  /** Whose details are looked at. */
  const [shownId, show] = useState<string | null>(null)
  // Looked up by id on each render, so the dialog follows the list when it is read again, and
  // closes if the supplier is no longer in it.
  const shown = suppliers.find(({ id }) => id === shownId)
  // Undefined while the list is loading, without a choice, or for an id that the list doesn't
  // hold. The buttons for clearing and for details are then absent.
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
            // Added to the cached list before the id is chosen, so that `chosen` finds the new
            // supplier without waiting for another read. The key must be the one that `useQuery`
            // has above; with nothing cached yet, the list starts from empty.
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
  // Recent suppliers appear twice with the same value: 12 suppliers of whom 2 are recent give 14
  // options, the first 2 marked as shortcuts. `filter` keeps the list's order, so they don't stand
  // by the date of their orders.
  const recent = suppliers.filter(({ is_recent }) => is_recent)
  return [
    ...recent.map((supplier) => ({ ...optionOf(supplier), group: 'Recent', isShortcut: true })),
    ...suppliers.map((supplier) => ({
      ...optionOf(supplier),
      group: `All Suppliers (${suppliers.length})`,
    })),
  ]
}

/**
 * `||` and `filter(Boolean)` treat empty strings like null. With account number "ACC-001", no
 * contact and "30 days", `aside` is "ACC-001" and `under` is "ACC-001 • 30 days"; without an
 * account number both show the terms. The e-mail goes into `words` alone.
 */
const optionOf = ({ id, name, account_number, contact_person, email, payment_terms }: Supplier) => ({
  value: id,
  label: name,
  aside: account_number || payment_terms || undefined,
  under: [account_number, contact_person, payment_terms].filter(Boolean).join(' • ') || undefined,
  words: [account_number, contact_person, email].filter(Boolean).join(' '),
})

/** What a buyer looks up, in this order. */
const DETAILS: Record<Exclude<BuyersDetail, 'name' | 'website'>, string> = {
  contact_person: 'Contact',
  email: 'Email',
  phone: 'Phone',
  address: 'Address',
  account_number: 'Account #',
  vat_number: 'VAT',
  payment_terms: 'Payment Terms',
  notes: 'Notes',
}

function SupplierDetails({ supplier }: { supplier: Supplier }) {
  // Details without a value are dropped, so a supplier with nothing but a name gets the sentence
  // instead of an empty list. The name itself is the dialog's title.
  const facts = Object.entries(DETAILS)
    .map(([name, label]) => ({ label, value: supplier[name as keyof typeof DETAILS] }))
    .filter(({ value }) => value)
  return facts.length > 0 ? <Facts facts={facts} /> : <p>No additional details on file.</p>
}
