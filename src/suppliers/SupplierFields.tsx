/*
 * Draws the inputs for a supplier's details, in the words of whoever fills them in. The table
 * `FIELDS` decides for buyers and payers what is asked, in which order, and with which label,
 * placeholder and width; `SupplierFields` walks through it and leaves out what has no words for
 * the current asker. A detail that is missing from the table doesn't compile, and the buyers' part
 * of it yields the type `BuyersDetail`. The values live in the caller's form, which is reached
 * through `control`.
 */
import type { Control } from 'react-hook-form'
import type { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import type { SupplierDetail, supplierSchema } from './suppliers'

type Words = readonly [label: string, placeholder?: string, width?: 'wide']

/** Who asks for it, and in which words: whoever buys, whoever pays the invoices, or both. */
type Asked = { buyer: Words; payer?: Words } | { buyer?: Words; payer: Words }

/** In the order in which both are asked. */
const FIELDS = {
  first_name: { payer: ['First Name'] },
  last_name: { payer: ['Last Name'] },
  name: {
    buyer: ['Company Name', 'e.g. Fresh Foods Distributors', 'wide'],
    payer: ['Company / Trading Name', 'Creditor name'],
  },
  contact_person: { buyer: ['Contact Person', 'e.g. Thandi Mokoena'] },
  account_number: { buyer: ['Account Number', 'e.g. ACC-001'] },
  email: { buyer: ['Email', 'orders@supplier.co.za'], payer: ['Email'] },
  phone: { buyer: ['Phone', '+27 11 123 4567'], payer: ['Phone'] },
  vat_number: { buyer: ['VAT Number', 'e.g. 4123456789'], payer: ['VAT Number', 'e.g. 4123456789'] },
  payment_terms: { buyer: ['Payment Terms', 'e.g. 30 days'] },
  address: { buyer: ['Address', 'e.g. 123 Main Road, Cape Town', 'wide'], payer: ['Address Line 1'] },
  address_line2: { payer: ['Address Line 2'] },
  city: { payer: ['City'] },
  state: { payer: ['State / Province'] },
  country: { payer: ['Country'] },
  postal_code: { payer: ['Postal Code'] },
  website: { buyer: ['Website', 'www.supplier.co.za', 'wide'] },
  notes: { buyer: ['Notes', 'Delivery days, minimum order, etc.', 'wide'] },
  contact_info: { payer: ['Notes', 'Additional notes...', 'wide'] },
} as const satisfies Record<SupplierDetail, Asked>

/**
 * Keeps the names whose entry has words for a buyer: `phone` stays, `city` becomes `never` and
 * drops out of the union. This needs the `satisfies` above, because an annotation would give every
 * entry the same type `Asked`.
 */
export type BuyersDetail = {
  [Name in keyof typeof FIELDS]: (typeof FIELDS)[Name] extends { buyer: Words } ? Name : never
}[keyof typeof FIELDS]

const TYPES: Partial<Record<SupplierDetail, 'email' | 'tel'>> = { email: 'email', phone: 'tel' }
/**
 * Two separate columns, though both are labelled "Notes": buyers fill in `notes`, payers
 * `contact_info`.
 */
const LONG: readonly SupplierDetail[] = ['notes', 'contact_info']

interface SupplierFieldsProps {
  control: Control<z.input<typeof supplierSchema>>
  asks: 'buyer' | 'payer'
  /**
   * Passed on as `required`. The caller chooses the form's schema separately, so the two have to
   * agree on what may stay empty.
   */
  needed: readonly SupplierDetail[]
}

export function SupplierFields({ control, asks, needed }: SupplierFieldsProps) {
  // Entries come in the order in which the table is written, which is therefore the order on the
  // screen. The cast is needed because `Object.entries` widens the names to `string`.
  const fields = Object.entries(FIELDS) as [SupplierDetail, Partial<Record<typeof asks, Words>>][]
  return (
    <div className="grid gap-4 sm:grid-cols-2">
      {fields.map(([name, { [asks]: words }]) => {
        if (!words) return null
        // `['City']` leaves placeholder and width undefined and takes one column; `'wide'` in
        // third place spans both.
        const [label, placeholder, width] = words
        return (
          <FormField
            key={name}
            control={control}
            name={name}
            label={label}
            required={needed.includes(name)}
            className={width && 'sm:col-span-2'}
          >
            {(field) =>
              LONG.includes(name) ? (
                <Textarea {...field} rows={2} placeholder={placeholder} />
              ) : (
                <Input {...field} type={TYPES[name]} autoComplete="off" placeholder={placeholder} />
              )
            }
          </FormField>
        )
      })}
    </div>
  )
}
