/*
 * Shows the fields of a receipt design on three tabs, with the preview on a fourth. The tabs share
 * one form control, so they are views of a single unsaved design and are saved together.
 * ReceiptFields holds which tab is open, and useOpenFaults watches the form's errors and moves to
 * the tab of a new fault. The shop's details never fill a field; they give placeholders and hints
 * that tell what is printed instead.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useFormState, useWatch } from 'react-hook-form'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { isVatRegistered } from '../receiptBusiness'
import { ReceiptLogoUpload } from './ReceiptLogoUpload'
import type { ReceiptControl } from './ReceiptPreview'
import type { FoundDesign } from './receiptDesign'

/**
 * The values are strings for the Select, while the form holds numbers; Settings converts in both
 * directions.
 */
const PAPER_WIDTHS = [
  { value: '58', label: '58mm' },
  { value: '80', label: '80mm (Recommended)' },
]

/** Paper has 32 letters side by side, and no more than these fit. */
const FONT_SIZES = [
  { value: '10', label: 'Small (10pt)' },
  { value: '12', label: 'Medium (12pt)' },
  { value: '14', label: 'Large (14pt)' },
]

const OF_BRANCH = 'Where it is empty, the branch’s own is printed'
const ALWAYS_PRINTED = 'Always printed on slips & invoices'
const NO_VAT = 'Not printed: this shop is not registered for VAT'

/** Whether a shop charges VAT is said in its details: a rate of 0 doesn't free it. */
function vatRateHint(shop: FoundDesign['shop'], rate: unknown): string {
  // Registration is asked first, so a shop without it reads that no VAT is printed, whatever the
  // rate. The comparison with 0 is strict so that an empty field isn't taken for a rate of 0: for
  // a registered shop 0 gives the longer explanation, while null or 14 gives the standard hint.
  if (!isVatRegistered(shop)) return NO_VAT
  return rate === 0
    ? 'Receipts show 15%, for this shop is registered for VAT. Its details say whether it is.'
    : 'Standard South African VAT is 15%'
}

interface FieldsProps {
  control: ReceiptControl
  shop: FoundDesign['shop']
}

/**
 * The branch's address and phone stand as placeholders, so they are seen but not stored in the
 * design. With `||` an empty address of the branch gives way to the sample text as well, not just
 * a missing one.
 */
function BusinessInfo({ control, shop }: FieldsProps) {
  // Watched so that the hint under the rate changes while it is typed, before anything is saved.
  const vatRate = useWatch({ control, name: 'vat_rate' })
  return (
    <>
      <FormField
        control={control}
        name="business_name"
        label="Business Name"
        required
        hint={shop.branch?.name && `Stands on bills. Receipts carry the branch’s name, ${shop.branch.name}.`}
        className="sm:col-span-2"
      >
        {(field) => <Input {...field} placeholder="Your Business Name" />}
      </FormField>
      <FormField
        control={control}
        name="business_address"
        label="Business Address"
        hint={OF_BRANCH}
        className="sm:col-span-2"
      >
        {(field) => (
          <Textarea
            {...field}
            placeholder={shop.branch?.address || '123 Main St, City, Province, Postal Code'}
          />
        )}
      </FormField>
      <FormField control={control} name="business_phone" label="Phone Number" hint={OF_BRANCH}>
        {(field) => (
          <Input {...field} type="tel" placeholder={shop.branch?.contact_phone || '+27 11 123 4567'} />
        )}
      </FormField>
      <FormField control={control} name="business_email" label="Email">
        {(field) => <Input {...field} type="email" placeholder="info@example.co.za" />}
      </FormField>
      <FormField
        control={control}
        name="tax_number"
        label="VAT/Tax Number"
        hint={isVatRegistered(shop) ? ALWAYS_PRINTED : NO_VAT}
      >
        {(field) => <Input {...field} placeholder="4123456789" />}
      </FormField>
      <FormField
        control={control}
        name="registration_number"
        label="Business Reg Number"
        hint={ALWAYS_PRINTED}
      >
        {(field) => <Input {...field} placeholder="2024/123456/07" />}
      </FormField>
      <FormField control={control} name="vat_rate" label="VAT Rate (%)" hint={vatRateHint(shop, vatRate)}>
        {(field) => <NumberField {...field} decimals={2} trimZeros placeholder="15" />}
      </FormField>
    </>
  )
}

/**
 * The upload field is there only while the logo switch is on. `showsLogo` comes from the parent's
 * watch on the form, so the field appears as soon as the switch is turned.
 */
function Content({ control, shop, showsLogo }: FieldsProps & { showsLogo: boolean }) {
  return (
    <>
      <FormField
        control={control}
        name="header_text"
        label="Header Text"
        hint="Text shown at the top of the receipt"
        className="sm:col-span-2"
      >
        {(field) => <Textarea {...field} rows={3} placeholder="Thank you for your purchase!" />}
      </FormField>
      <FormField
        control={control}
        name="footer_text"
        label="Footer Text"
        hint="Text shown at the bottom of the receipt"
        className="sm:col-span-2"
      >
        {(field) => <Textarea {...field} rows={3} placeholder="Please keep this receipt for your records." />}
      </FormField>
      <FormSwitch
        control={control}
        name="show_logo"
        label="Show Logo"
        hint="Display business logo on receipt"
        className="sm:col-span-2"
      />
      {showsLogo && (
        <FormField control={control} name="logo_url" label="Logo" className="sm:col-span-2">
          {(field) => <ReceiptLogoUpload {...field} tenantId={shop.tenantId!} />}
        </FormField>
      )}
    </>
  )
}

/**
 * Both selects take `value` and `onValueChange` out of the field to convert between number and
 * string. The fallbacks 80 and 12 are for display: a design without a width shows 80mm, but the
 * form holds no 80 until somebody picks it.
 */
function Settings({ control }: FieldsProps) {
  return (
    <>
      <FormField
        control={control}
        name="paper_width"
        label="Paper Width (mm)"
        hint="For terminals that have no paper width of their own"
      >
        {({ value, onValueChange, ...field }) => (
          <Select
            {...field}
            options={PAPER_WIDTHS}
            value={String(value ?? 80)}
            onValueChange={(width) => onValueChange(Number(width))}
          />
        )}
      </FormField>
      <FormField
        control={control}
        name="font_size"
        label="Font Size"
        hint="Of receipts that print through the browser. Slip printers have one size."
      >
        {({ value, onValueChange, ...field }) => (
          <Select
            {...field}
            options={FONT_SIZES}
            value={String(value ?? 12)}
            onValueChange={(size) => onValueChange(Number(size))}
          />
        )}
      </FormField>
      <FormSwitch
        control={control}
        name="show_barcode"
        label="Show Barcode"
        hint="Display barcode for each product"
        className="sm:col-span-2"
      />
      <FormSwitch
        control={control}
        name="show_qr_code"
        label="Show QR Code"
        hint="Display QR code for receipt verification"
        className="sm:col-span-2"
      />
      <FormSwitch
        control={control}
        name="show_loyalty_qr"
        label="Show Loyalty Join QR"
        hint="Print a “Join Loyalty Program” QR code on every receipt"
        className="sm:col-span-2"
      />
      <FormSwitch
        control={control}
        name="is_default"
        label="Default Template"
        hint="Use this template by default for new receipts"
        className="sm:col-span-2"
      />
    </>
  )
}

/** Where each field is, so that a fault can be shown. What isn't named is on the first page. */
const PAGES: Record<string, string> = {
  header_text: 'content',
  footer_text: 'content',
  logo_url: 'content',
  show_logo: 'content',
  paper_width: 'settings',
  show_barcode: 'settings',
  show_qr_code: 'settings',
  show_loyalty_qr: 'settings',
  font_size: 'settings',
  is_default: 'settings',
}
/**
 * Both the tab that is open at the start and the one for faults in fields that PAGES doesn't name,
 * such as business_name or vat_rate.
 */
const FIRST = 'business'

interface ReceiptFieldsProps extends FieldsProps {
  showsLogo: boolean
  preview: () => ReactNode
}

/**
 * `fields` gathers the control and the shop, which go on unchanged to each of the three field
 * pages.
 */
export function ReceiptFields({ showsLogo, preview, ...fields }: ReceiptFieldsProps) {
  const [open, setOpen] = useState(FIRST)
  useOpenFaults(fields.control, open, setOpen)
  // A plain function and not a component: a component defined in here would be a new type on each
  // render, so React would mount the fields anew and the one being typed in would lose its focus.
  const page = (children: ReactNode) => (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">{children}</div>
  )
  // The values must be the same words as in PAGES, or a fault would open a tab that doesn't exist.
  // A field that moves to another tab needs its entry there changed too.
  const pages = [
    { value: FIRST, label: 'Business Info', content: page(<BusinessInfo {...fields} />) },
    { value: 'content', label: 'Content', content: page(<Content {...fields} showsLogo={showsLogo} />) },
    { value: 'settings', label: 'Settings', content: page(<Settings {...fields} />) },
    { value: 'preview', label: 'Preview', content: preview() },
  ]
  // The open tab is controlled from here, so that a click and a new fault both go through the same
  // state.
  return (
    <Tabs value={open} onValueChange={setOpen}>
      <TabsList className="grid w-full grid-cols-4">
        {pages.map(({ value, label }) => (
          <TabsTrigger key={value} value={value} className="max-sm:px-0 max-sm:text-xs">
            {label}
          </TabsTrigger>
        ))}
      </TabsList>
      {pages.map(({ value, content }) => (
        <TabsContent key={value} value={value}>
          {content}
        </TabsContent>
      ))}
    </Tabs>
  )
}

/** Save would seem to do nothing while the field that it complains of is on another page. */
function useOpenFaults(control: ReceiptControl, open: string, show: (page: string) => void): void {
  // Reading `errors` is what subscribes this component to them; without that it wouldn't be drawn
  // again when a save is refused.
  const { errors } = useFormState({ control })
  // The faults of the previous render, kept in a ref because changing them must not cause another
  // render.
  const known = useRef<string[]>([])
  const faulty = Object.keys(errors)
  // Only faults that weren't there before count. Otherwise a user who leaves a faulty tab would be
  // pulled back at the next render, before the fault is mended.
  const newPages = faulty.filter((name) => !known.current.includes(name)).map((name) => PAGES[name] ?? FIRST)
  // Runs after each render, having no dependency list, so that `known` keeps up and a fault that
  // was mended and comes back is new again. Say Settings is open and business_name and footer_text
  // fail: newPages is business and content, so business opens. On the next render both are known
  // and nothing moves. Had Content been open, it would have stayed, as it already shows one of the
  // new faults.
  useEffect(() => {
    known.current = faulty
    if (newPages[0] && !newPages.includes(open)) show(newPages[0])
  })
}
