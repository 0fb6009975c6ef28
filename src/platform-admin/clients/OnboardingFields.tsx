/*
 * Draws the fields of one onboarding step and holds no answers itself. The wizard passes the whole
 * form in, and each field sends back only what it changed. OnboardingFields picks the component
 * for the step from FIELDS, and most inputs go through TextField, which ties a text in the form to
 * a labelled input. The review step only reads. Whether a step may be left is decided by
 * isComplete together with the browser's own checks on these inputs.
 */
import type { ComponentProps, ReactNode } from 'react'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Switch } from '@/ui/fields/Switch'
import { Facts } from '@/ui/page/Facts'
import type { ClientOnboardingForm, OnboardingStep } from './onboarding'

/**
 * onChange takes a part of the form, and the wizard merges it over the rest. A step must therefore
 * not send keys that it did not change.
 */
interface StepProps {
  form: ClientOnboardingForm
  onChange: (changes: Partial<ClientOnboardingForm>) => void
}

/**
 * Keeps the names whose value can be any string. "companyName" stays, while "stockManagement" with
 * its two fixed values and the boolean "createBook" become never and drop out, so TextField can't
 * be pointed at them.
 */
type TextName = {
  [Name in keyof ClientOnboardingForm]: string extends ClientOnboardingForm[Name] ? Name : never
}[keyof ClientOnboardingForm]

/**
 * The input's own form, onChange and name are left out because the three mean something else here:
 * the answers, the partial change and a key of the form.
 */
interface TextFieldProps extends StepProps, Omit<ComponentProps<typeof Input>, 'form' | 'onChange' | 'name'> {
  name: TextName
  label: string
  hint?: string
  /** Over both columns. */
  wide?: boolean
}

/**
 * Reads and writes one key: typing "A" under the name branchCode calls onChange({ branchCode: 'A'
 * }). The value is set after the spread props, so a caller can't replace it by accident. What
 * isn't named here, such as maxLength or pattern, goes on to the input.
 */
function TextField({ form, onChange, name, label, hint, wide, required, ...input }: TextFieldProps) {
  return (
    <Field label={label} hint={hint} required={required} className={wide ? 'sm:col-span-2' : undefined}>
      {(aria) => (
        <Input
          {...aria}
          {...input}
          required={required}
          autoComplete="off"
          value={form[name]}
          onValueChange={(value) => onChange({ [name]: value })}
        />
      )}
    </Field>
  )
}

const Note = ({ children }: { children: string }) => (
  <p className="text-muted-foreground sm:col-span-2">{children}</p>
)

/**
 * The two required fields are the ones isComplete asks for. It trims them, so a name of spaces
 * alone holds the step even though the browser would accept it. The lengths match those in
 * newClientSchema.
 */
function CompanyStep(step: StepProps) {
  return (
    <>
      <TextField
        {...step}
        name="companyName"
        label="Company Name"
        required
        autoFocus
        maxLength={100}
        placeholder="Acme Restaurant Group"
      />
      <TextField {...step} name="tradingAs" label="Trading As" maxLength={200} placeholder="Acme Foods" />
      <TextField {...step} name="registrationNumber" label="Registration Number" maxLength={50} />
      <TextField
        {...step}
        name="vatNumber"
        label="VAT Number"
        maxLength={20}
        inputMode="numeric"
        hint="Without a number the client charges no VAT."
      />
      <TextField {...step} name="contactEmail" label="Contact Email" required type="email" maxLength={255} />
      <TextField {...step} name="contactPhone" label="Contact Phone" type="tel" maxLength={100} />
    </>
  )
}

/**
 * Nothing here is required and no field takes the focus, so the wizard gives it to the heading.
 * The colour is kept as the hex text that a colour input gives, and it is turned into HSL only
 * when sent.
 */
function BrandingStep({ form, onChange }: StepProps) {
  return (
    <>
      <Field label="Primary Brand Colour" className="sm:col-span-2">
        {(aria) => (
          <div className="flex items-center gap-3">
            <Input
              {...aria}
              type="color"
              className="w-14 shrink-0 cursor-pointer p-1"
              value={form.primaryColor}
              onValueChange={(primaryColor) => onChange({ primaryColor })}
            />
            <span className="tabular-nums">{form.primaryColor}</span>
          </div>
        )}
      </Field>
      <TextField
        form={form}
        onChange={onChange}
        name="receiptHeader"
        label="Receipt Header Text"
        wide
        maxLength={500}
        placeholder="Custom receipt header text"
      />
      <Note>Logo upload can be configured later in Client Settings.</Note>
    </>
  )
}

/**
 * Used for the toggle and again for the label in the review, so both name a choice alike. "as
 * const" keeps the values as the two literals that the form's type allows.
 */
const STOCK_MANAGEMENT = [
  { value: 'client', label: 'Client (HQ) Managed' },
  { value: 'branch', label: 'Branch Managed' },
] as const

/**
 * Name and code are what isComplete demands of this step. The stock choice always has a value,
 * since the form starts with "client".
 */
function StoreStep(step: StepProps) {
  const { stockManagement } = step.form
  return (
    <>
      <TextField
        {...step}
        name="branchName"
        label="Store Name"
        required
        autoFocus
        maxLength={100}
        placeholder="Main Branch"
      />
      <TextField
        {...step}
        name="branchCode"
        label="Store Code"
        required
        maxLength={20}
        placeholder="ACM001"
      />
      <TextField {...step} name="branchAddress" label="Address" wide maxLength={500} />
      <div className="grid justify-items-start gap-1.5 sm:col-span-2">
        <SegmentedToggle
          label="Stock Management"
          className="flex-wrap"
          options={STOCK_MANAGEMENT}
          value={stockManagement}
          onChange={(stockManagement) => step.onChange({ stockManagement })}
        />
        <p className="text-muted-foreground text-xs">
          {stockManagement === 'client'
            ? 'HQ controls stock levels and transfers'
            : 'Each store manages its own stock independently'}
        </p>
      </div>
    </>
  )
}

/**
 * isComplete lets this step pass whatever is entered, and the review then shows "Skip" where the
 * address is empty.
 */
function AdminStep(step: StepProps) {
  return (
    <>
      <TextField {...step} name="adminEmail" label="Admin Email *" autoFocus type="email" maxLength={254} />
      <TextField {...step} name="adminFullName" label="Full Name" maxLength={100} />
      <Note>
        This user will receive a login email and have full admin access to this client's portal. Without an
        address nobody is invited yet.
      </Note>
    </>
  )
}

/**
 * Switching the book off hides the currency but keeps it in the form, so it is back when the book
 * is switched on again. What is sent in the meantime is null. The pattern is checked by the
 * browser on submit, before the wizard's goOn runs: "zar" or "ZA" holds the step, although
 * isComplete doesn't look at it.
 */
function AccountingStep(step: StepProps) {
  const { createBook } = step.form
  return (
    <>
      <Field inline label="Create Accounting Book & Chart of Accounts" className="sm:col-span-2">
        {(aria) => (
          <Switch
            {...aria}
            checked={createBook}
            onCheckedChange={(createBook) => step.onChange({ createBook })}
          />
        )}
      </Field>
      {createBook && (
        <TextField
          {...step}
          name="currency"
          label="Currency"
          required
          placeholder="ZAR"
          pattern="[A-Z]{3}"
          title="Three capital letters, such as ZAR"
        />
      )}
      <Note>Seeds a South African standard Chart of Accounts with VAT codes.</Note>
    </>
  )
}

/**
 * Shows the form as it will be sent, with words in place of empty answers. A store "Main Branch"
 * with the code "ACM001" reads "Main Branch (ACM001)".
 */
function ReviewStep({ form }: StepProps) {
  return (
    <div className="sm:col-span-2">
      <h3 className="mb-2 font-medium">Review Your Setup</h3>
      <Facts
        facts={[
          { label: 'Company', value: form.companyName },
          { label: 'Email', value: form.contactEmail },
          { label: 'VAT Number', value: form.vatNumber || 'Not registered' },
          { label: 'Store', value: `${form.branchName} (${form.branchCode})` },
          {
            label: 'Stock Mgmt',
            value: STOCK_MANAGEMENT.find(({ value }) => value === form.stockManagement)?.label,
          },
          { label: 'Admin', value: form.adminEmail || 'Skip' },
          { label: 'Accounting', value: form.createBook ? `Yes (${form.currency})` : 'Skip' },
        ]}
      />
    </div>
  )
}

/**
 * The Record type demands an entry for every step key, so a step added to CLIENT_ONBOARDING_STEPS
 * doesn't compile until it has its fields here.
 */
const FIELDS: Record<OnboardingStep, (props: StepProps) => ReactNode> = {
  company: CompanyStep,
  branding: BrandingStep,
  branch: StoreStep,
  admin: AdminStep,
  accounting: AccountingStep,
  review: ReviewStep,
}

export function OnboardingFields({ step, ...props }: StepProps & { step: OnboardingStep }) {
  // The component comes from a constant table and is the same one on every draw, so inputs keep
  // their focus while someone types.
  const Fields = FIELDS[step]
  return <Fields {...props} />
}
