import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { saveRow } from '@/core/writes'
import { mayAdminister, worksAt } from '@/frame/permissions/rightsWatch'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { type BoundField, FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { Badge } from '@/ui/figures/Badge'
import { Alert } from '@/ui/page/Alert'
import { EmptyState } from '@/ui/page/EmptyState'
import { FormSection } from '@/ui/page/Section'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'
import { PARTY_IDENTIFIER_TYPES, type PartyIdentifierType } from '../paper/identifierTypes'
import { AddBankAccount } from './AddBankAccount'
import {
  defaultDocumentLayout,
  isLayoutType,
  LAYOUT_TYPES,
  type LayoutPage,
  type LayoutType,
  layoutSchema,
  readLayoutPage,
} from './documentLayouts'

const TITLE = 'Document Layouts'

export default function DocumentLayoutsPage() {
  const { tenantId } = usePortalContext().context
  const [params] = useAddress()
  const chosen = params.get('sub')
  const type = isLayoutType(chosen) ? chosen : 'tax_invoice'
  if (!tenantId) return <EmptyState title="Select a tenant to configure document layouts." />
  return (
    <RecordPage
      id={type}
      name="layout"
      title={TITLE}
      queryKey={['document_layouts', tenantId]}
      read={() => readLayoutPage(tenantId, type)}
    >
      {(found) => found && <LayoutForm {...found} tenantId={tenantId} type={type} />}
    </RecordPage>
  )
}

function LayoutForm({
  tenantId,
  type,
  layout,
  books,
  accounts,
}: LayoutPage & { tenantId: string; type: LayoutType }) {
  const { userRole } = useAuth()
  const mayChange = isManagerRole(userRole)
  const { data: rights } = useOwnRights()
  // Clients pay into them: not even a manager of one branch opens them.
  const mayAddAccount =
    rights &&
    mayAdminister(rights, 'manage_finance', { tenantId }) &&
    worksAt(rights, { type: 'customer', tenantId })
  const [isAdding, setAdding] = useState(false)
  const form = useRecordForm({
    schema: layoutSchema,
    record: layout ?? defaultDocumentLayout(type),
    save: saveRow('document_layouts', { tenant_id: tenantId, doc_type: type, is_default: true }),
    success: 'Layout saved',
  })
  const { control } = form
  return (
    <>
      <RecordForm
        form={form}
        title={TITLE}
        subtitle="A4 quote, sales-order, delivery-note, invoice, credit-note and statement layouts"
        readOnly={!mayChange}
        saveLabel="Save layout"
        tabs={<LayoutTabs type={type} />}
      >
        <FormSection title="Branding & notes" note="Applied to this document type across the tenant.">
          <FormField control={control} name="name" label="Layout name" className="sm:col-span-3">
            {(field) => <Input {...field} />}
          </FormField>
          <FormField control={control} name="accent_colour" label="Accent colour" className="sm:col-span-3">
            {(field) => <ColourField {...field} />}
          </FormField>
          <FormField control={control} name="logo_url" label="Logo URL (optional)" className="sm:col-span-6">
            {(field) => <Input {...field} type="url" placeholder="https://..." />}
          </FormField>
          <FormField
            control={control}
            name="header_note"
            label="Header note (above the lines table)"
            className="sm:col-span-6"
          >
            {(field) => <Textarea {...field} rows={2} />}
          </FormField>
          <FormField control={control} name="footer_note" label="Footer note" className="sm:col-span-6">
            {(field) => <Input {...field} />}
          </FormField>
          <FormField control={control} name="terms_text" label="Terms & conditions" className="sm:col-span-6">
            {(field) => <Textarea {...field} rows={4} />}
          </FormField>
        </FormSection>
        <FormSection title="Banking" note="Shown on the document so debtors know where to pay.">
          <FormSwitch
            control={control}
            name="show_banking"
            label="Show banking block"
            className="sm:col-span-6"
          />
          <FormField
            control={control}
            name="bank_account_id"
            label="Bank account"
            hint={
              accounts.length === 0 && 'No bank accounts yet — add one to be able to print banking details.'
            }
            className="sm:col-span-4"
          >
            {({ ref, ...field }) => (
              <Select
                {...field}
                ref={ref}
                placeholder="No account selected"
                options={[
                  { value: '', label: '— none —' },
                  ...accounts.map(({ id, name, account_number }) => ({
                    value: id,
                    label: account_number ? `${name} (${account_number})` : name,
                  })),
                ]}
              />
            )}
          </FormField>
          {mayAddAccount && books.length > 0 && (
            <Button variant="outline" className="self-end sm:col-span-2" onClick={() => setAdding(true)}>
              Add bank account
            </Button>
          )}
        </FormSection>
        <FormSection
          title="Seller identifiers"
          note="Which of the seller's identifiers print on this document. None ticked prints them all."
        >
          <FormField
            control={control}
            name="seller_identifier_types"
            label="Printed for the seller"
            className="sm:col-span-6"
          >
            {(field) => <IdentifierTypes {...field} party="branch" />}
          </FormField>
        </FormSection>
        <FormSection
          title="Buyer identifiers"
          note="Which of the client's identifiers print on this document. None ticked prints them all."
        >
          <FormField
            control={control}
            name="buyer_identifier_types"
            label="Printed for the client"
            className="sm:col-span-6"
          >
            {(field) => <IdentifierTypes {...field} party="client" />}
          </FormField>
        </FormSection>
        <FormSection title="Line rendering">
          <FormSwitch
            control={control}
            name="show_unit_serials"
            label="Print serial numbers under each line where units are linked"
            className="sm:col-span-6"
          />
          <FormSwitch
            control={control}
            name="show_batch_expiry"
            label="Print batch number and expiry where linked"
            className="sm:col-span-6"
          />
        </FormSection>
      </RecordForm>
      <AddBankAccount open={isAdding} onClose={() => setAdding(false)} books={books} />
    </>
  )
}

function LayoutTabs({ type }: { type: LayoutType }) {
  const [, change] = useAddress()
  const go = (next: string) => change((now) => now.set('sub', next), LEADS_AWAY)
  return (
    <div className="grid gap-3">
      <Alert variant="warning">
        <p>
          <b>Regulated numbers on printed documents</b> — replace any placeholder VAT, company registration,
          customs, dealer or licence numbers with the dealer's actual registered numbers before issuing any
          document to a customer.
        </p>
      </Alert>
      <Tabs value={type} onValueChange={go} className="min-w-0">
        <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
          {LAYOUT_TYPES.map(([key, label]) => (
            <TabsTrigger key={key} value={key}>
              {label}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
    </div>
  )
}

function ColourField({ ref, ...field }: BoundField<string>) {
  return (
    <div className="flex gap-2">
      <Input
        type="color"
        aria-label="Pick the accent colour"
        className="w-14 shrink-0 cursor-pointer p-1"
        value={field.value}
        disabled={field.disabled}
        onValueChange={field.onValueChange}
      />
      <Input {...field} ref={ref} autoComplete="off" />
    </div>
  )
}

const applies = ({ appliesTo }: PartyIdentifierType, party: 'branch' | 'client') =>
  appliesTo === 'any' || appliesTo === party

function IdentifierTypes({
  value,
  onValueChange,
  party,
  id,
}: BoundField<string[]> & { party: 'branch' | 'client' }) {
  return (
    <fieldset id={id} aria-label="Identifiers" className="grid gap-x-6 sm:grid-cols-2">
      {PARTY_IDENTIFIER_TYPES.filter((type) => applies(type, party)).map(({ key, label, appliesTo }) => (
        // biome-ignore lint/a11y/noLabelWithoutControl: the tick box is its control
        <label key={key} className="flex min-h-control items-center gap-2 text-control">
          <Checkbox
            checked={value.includes(key)}
            onCheckedChange={(isTicked) =>
              onValueChange(isTicked ? [...value, key] : value.filter((other) => other !== key))
            }
          />
          {label}
          <Badge variant="outline" className="ml-auto">
            {appliesTo}
          </Badge>
        </label>
      ))}
    </fieldset>
  )
}
