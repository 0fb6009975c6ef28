/*
 * Draws the inputs of one pay-out: amount, reference and reason for each kind, with a middle part
 * chosen by `form.kind`. No state is held here. The form comes from the parent, and each input
 * hands its change back through `onChange` for the parent to merge. Values typed for another kind
 * stay in the form after a switch, and `savePayout` later sends the accounts, supplier or banking
 * details of the chosen kind only.
 */
import { money } from '@/shared/officeText'
import { ReasonField } from '@/terminal/capturePastDay/ReasonField'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { AmountInput } from '../payment/AmountInput'
import { DESTINATIONS, PAYOUT_KINDS, type PayoutAccounts, type PayoutForm } from './payouts'

interface PayoutFieldsProps {
  form: PayoutForm
  /**
   * Gets just the fields that changed, such as `{ amount: '12.50' }`. Putting that in place of the
   * form would lose the rest.
   */
  onChange: (changes: Partial<PayoutForm>) => void
  /**
   * While undefined, its lists count as empty, so the petty cash and supplier selects show their
   * disabled row.
   */
  accounts: PayoutAccounts | undefined
}

export function PayoutFields({ form, onChange, accounts }: PayoutFieldsProps) {
  // A component is picked, not a flag, so going from petty to supplier unmounts one middle part
  // and mounts the other. The amount, reference and reason around it stay mounted.
  const OfKind = FIELDS[form.kind]
  return (
    <>
      <Field label="Amount (R)">
        {(aria) => (
          <AmountInput
            {...aria}
            autoFocus
            placeholder="0.00"
            className="text-2xl"
            value={form.amount}
            onChange={(amount) => onChange({ amount })}
          />
        )}
      </Field>
      <OfKind {...{ form, onChange, accounts }} />
      <Field label="Reference / receipt #">
        {(aria) => (
          <Input
            {...aria}
            placeholder="optional"
            autoComplete="off"
            value={form.reference}
            onValueChange={(reference) => onChange({ reference })}
          />
        )}
      </Field>
      <ReasonField
        label="Reason"
        keyboardTitle="Reason for the Pay-out"
        placeholder={PAYOUT_KINDS[form.kind].example}
        // No taller, or the button below would leave a screen of 768 px.
        className="max-h-11 min-h-11"
        reason={form.reason}
        onReasonChange={(reason) => onChange({ reason })}
      />
    </>
  )
}

/**
 * The default takes the undefined that `accounts?.suppliers` gives before there are accounts.
 */
const named = (rows: readonly { id: string; name: string }[] = []) =>
  rows.map(({ id, name }) => ({ value: id, label: name }))

/**
 * Stands in for an empty list to say why there is no choice. Its value is '', which `problemOf`
 * treats as nothing picked.
 */
const nothing = (label: string) => [{ value: '', label, disabled: true }]

function PettyFields({ form, onChange, accounts }: PayoutFieldsProps) {
  // The balance is as old as `accounts`, which may be what the device stored earlier. `problemOf`
  // does not hold the amount against it.
  const pettyCash = (accounts?.pettyCash ?? []).map(({ id, name, current_balance }) => ({
    value: id,
    label: `${name} — balance ${money(current_balance)}`,
  }))
  const expenses = (accounts?.expenses ?? []).map(({ id, account_code, name }) => ({
    value: id,
    label: `${account_code} — ${name}`,
  }))
  // No expense account is null in the form but '' in the select, where it matches "Unallocated for
  // now". The change handler turns '' back into null, or `savePayout` would send '' as an account
  // id.
  return (
    <>
      <Field label="Petty cash account">
        {(aria) => (
          <Select
            {...aria}
            placeholder="Select…"
            options={pettyCash.length > 0 ? pettyCash : nothing('No petty cash accounts set up')}
            value={form.pettyCashAccountId}
            onValueChange={(pettyCashAccountId) => onChange({ pettyCashAccountId })}
          />
        )}
      </Field>
      <Field
        label="Expense account (optional)"
        // Milk that is booked as money in the box would be missing there.
        hint={
          form.expenseAccountId ? undefined : 'Without one, the cash is booked into the petty cash account.'
        }
      >
        {(aria) => (
          <SearchSelect
            {...aria}
            options={[{ value: '', label: 'Unallocated for now' }, ...expenses]}
            value={form.expenseAccountId ?? ''}
            onValueChange={(id) => onChange({ expenseAccountId: id || null })}
          />
        )}
      </Field>
    </>
  )
}

function SupplierFields({ form, onChange, accounts }: PayoutFieldsProps) {
  const suppliers = named(accounts?.suppliers)
  return (
    <Field
      label="Supplier"
      hint="Booked as a cash payment in Creditors. It pays the supplier’s oldest invoices first."
    >
      {(aria) => (
        <SearchSelect
          {...aria}
          placeholder="Select supplier…"
          options={suppliers.length > 0 ? suppliers : nothing('No suppliers set up')}
          value={form.supplierId}
          onValueChange={(supplierId) => onChange({ supplierId })}
        />
      )}
    </Field>
  )
}

/**
 * Needs no accounts: the keys of `DESTINATIONS` are stored and their labels shown, so 'bank' reads
 * "Bank deposit".
 */
function BankingFields({ form, onChange }: PayoutFieldsProps) {
  return (
    <>
      <Field label="Destination">
        {(aria) => (
          <Select
            {...aria}
            options={Object.entries(DESTINATIONS).map(([value, label]) => ({ value, label }))}
            value={form.destination}
            onValueChange={(destination) => onChange({ destination })}
          />
        )}
      </Field>
      <Field label="Bag number">
        {(aria) => (
          <Input
            {...aria}
            placeholder="optional"
            autoComplete="off"
            value={form.bagNumber}
            onValueChange={(bagNumber) => onChange({ bagNumber })}
          />
        )}
      </Field>
    </>
  )
}

/**
 * A kind added to `PAYOUT_KINDS` needs an entry here too, or `PayoutFields` has no middle part to
 * render for it.
 */
const FIELDS = { petty: PettyFields, supplier: SupplierFields, banking: BankingFields }
