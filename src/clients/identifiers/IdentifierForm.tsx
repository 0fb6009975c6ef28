/*
 * Adds or edits one paper of a party in a record form. The party's keys and the typed values reach
 * the same save by separate ways, and identifierSchema checks only what was typed. The list of
 * types depends on the party and on the options the company has switched on, and the chosen type
 * in turn steers the label's placeholder and the hint about printing.
 */
import { saveRow } from '@/core/writes'
import { useCompanyOptions } from '@/device/options/useCompanyOptions'
import { DateField } from '@/ui/fields/DateField'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type Identifier, identifierSchema, isPersonal, type Party, typeLabel, typesFor } from './identifiers'

/** `identifier` is null for a new one. */
export function IdentifierForm({ party, identifier }: { party: Party; identifier: Identifier | null }) {
  const { isEnabled } = useCompanyOptions()
  const { tenantId, partyType, partyId } = party
  // An empty record stands for a new paper. The party's keys go to saveRow directly, since no
  // field of the form holds them. The names to refresh are the two that the panel uses for its own
  // changes.
  const { control, ...form } = useRecordForm({
    schema: identifierSchema,
    record: identifier ?? {},
    save: saveRow('party_identifiers', { tenant_id: tenantId, party_type: partyType, party_id: partyId }),
    success: identifier ? 'Identifier updated' : 'Identifier added',
    refresh: ['party_identifiers', 'client_cards'],
  })
  const offered = typesFor(partyType, isEnabled).map(({ key, label }) => ({ value: key, label }))
  // Undefined for a new paper, which then gets just the offered types. If offered holds A and B
  // while the paper is stored as C, the list becomes C, A, B; without that the select would have
  // no entry for the stored value.
  const own = identifier?.identifier_type
  // A feature that was switched off since takes no paper its type.
  const types =
    own && !offered.some(({ value }) => value === own)
      ? [{ value: own, label: typeLabel(own) }, ...offered]
      : offered
  // The type is watched rather than read from `identifier`, so the placeholder and the hint follow
  // a choice that isn't saved yet.
  return (
    <RecordForm form={form} title={identifier ? 'Edit Identifier' : 'Add Identifier'}>
      <FormField control={control} name="identifier_type" label="Type" required>
        {(field) => <Select {...field} options={types} placeholder="Select identifier type" />}
      </FormField>
      <FormField control={control} name="identifier_value" label="Value" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <FormField control={control} name="issued_at" label="Issued">
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="expires_at" label="Expires">
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="issuing_authority" label="Issuing authority">
          {(field) => <Input {...field} />}
        </FormField>
        <FormField control={control} name="document_label" label="Document label">
          {(field) => <Input {...field} placeholder={typeLabel(form.watch('identifier_type'))} />}
        </FormField>
      </div>
      <FormCheckbox control={control} name="is_verified" label="Verified" />
      <FormCheckbox
        control={control}
        name="print_on_documents"
        label="Print on documents"
        hint={
          isPersonal(form.watch('identifier_type')) &&
          'Everybody who works for the company can then read this number.'
        }
      />
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
    </RecordForm>
  )
}
