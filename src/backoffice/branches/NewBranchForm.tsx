/*
 * Creates a branch, either for a company fixed by the caller or for one picked in the form. The
 * chosen company drives a second query for its franchisees and regions, and those two selects
 * appear only when there is something to pick. Changing the company empties both choices, since
 * they were made from the former company's lists.
 */
import { useQuery } from '@tanstack/react-query'
import { OptionalSelect } from '@/catalogue/products/OptionalSelect'
import { activeCompanies } from '@/core/activeCompanies'
import { FormField } from '@/ui/fields/Form'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { FormSection } from '@/ui/page/Section'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ContactFields, type DetailsControl, LegalFields } from './BranchFields'
import { createBranch, LISTS_OF_BRANCHES, newBranchSchema, readBranchGroups } from './branches'

interface NewBranchFormProps {
  /** Without one the platform's operator chooses. */
  tenantId?: string
  /** Where a franchisee's own page opened the form. */
  franchiseeId?: string
}

/**
 * Each id given by the caller presets its field. A given tenant also removes the client select,
 * while a given franchisee leaves its select visible but disabled.
 */
export function NewBranchForm({ tenantId, franchiseeId }: NewBranchFormProps) {
  // Besides the lists of branches, the franchise counts are refreshed, since a new branch may
  // belong to a franchisee.
  const form = useRecordForm({
    schema: newBranchSchema,
    record: { customer_id: tenantId, franchisee_id: franchiseeId },
    save: createBranch,
    success: 'Branch created successfully',
    failure: 'Failed to create branch',
    refresh: [...LISTS_OF_BRANCHES, 'franchise-counts'],
  })
  // Watching the field re-renders the form on each change of company, which gives the groups query
  // below its new key.
  const companyId = form.watch('customer_id')
  // The list of companies is needed only for the client select, so it is not fetched when the
  // tenant is given.
  const companies = useQuery({ ...activeCompanies, enabled: !tenantId })
  // The company is part of the key, so one company's groups are never shown from another's cache
  // entry. With no company chosen the query stays off and neither select appears.
  const { data: groups } = useQuery({
    queryKey: ['branch-groups', companyId],
    queryFn: () => readBranchGroups(companyId),
    enabled: companyId !== '',
  })
  // The shared field groups expect their own control type. The cast through unknown switches off
  // type checking here, so the names they register must exist in newBranchSchema.
  const control = form.control as unknown as DetailsControl

  return (
    <RecordForm
      form={form}
      title="Add New Branch"
      subtitle="Create a new branch. Leave registration/VAT fields empty to inherit from the client."
      saveLabel="Create Branch"
      savingLabel="Creating..."
    >
      <FormSection title="Basic Information">
        {!tenantId && (
          <FormField
            control={form.control}
            name="customer_id"
            label="Client"
            required
            className="sm:col-span-6"
          >
            {({ onValueChange, ...field }) => (
              <SearchSelect
                {...field}
                placeholder="Select a client"
                options={(companies.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
                onValueChange={(id) => {
                  // Store the new company, then clear what depended on the old one. Otherwise a
                  // region picked for the first client would still be submitted after switching to
                  // the second.
                  onValueChange(id)
                  form.setValue('franchisee_id', '')
                  form.setValue('region_id', '')
                }}
              />
            )}
          </FormField>
        )}
        {groups && groups.franchisees.length > 0 && (
          <FormField
            control={form.control}
            name="franchisee_id"
            label="Franchisee"
            hint="Assign this store to a franchisee, or leave as Corporate."
            className="sm:col-span-3"
          >
            {(field) => (
              <OptionalSelect
                {...field}
                disabled={franchiseeId !== undefined}
                rows={groups.franchisees}
                placeholder="Corporate (no franchisee)"
                nothing=""
                none="Corporate (no franchisee)"
              />
            )}
          </FormField>
        )}
        {groups && groups.regions.length > 0 && (
          <FormField control={form.control} name="region_id" label="Region" className="sm:col-span-3">
            {(field) => (
              <OptionalSelect
                {...field}
                rows={groups.regions}
                placeholder="No region"
                nothing=""
                none="No region"
              />
            )}
          </FormField>
        )}
        <ContactFields control={control} />
      </FormSection>
      <LegalFields control={control} isRegistered={form.watch('is_vat_registered') === true} />
    </RecordForm>
  )
}
