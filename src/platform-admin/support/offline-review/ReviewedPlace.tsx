import { useQuery } from '@tanstack/react-query'
import { activeCompanies } from '@/core/activeCompanies'
import { activeBranchesOf } from '@/core/companyBranches'
import { Field } from '@/ui/fields/Field'
import { SearchSelect } from '@/ui/fields/SearchSelect'

interface ReviewedPlaceProps {
  tenantId: string
  branchId: string
  onChange: (place: { tenantId: string; branchId: string }) => void
}

const UNSAID = { value: '', label: 'None' }

/** Whose tills were looked at. A review may be of a device that belongs to nobody yet. */
export function ReviewedPlace({ tenantId, branchId, onChange }: ReviewedPlaceProps) {
  const { data: companies = [] } = useQuery(activeCompanies)
  const { data: branches = [] } = useQuery(activeBranchesOf(tenantId))
  return (
    <>
      <Field label="Client">
        {(aria) => (
          <SearchSelect
            {...aria}
            options={[UNSAID, ...companies.map(({ id, name }) => ({ value: id, label: name }))]}
            value={tenantId}
            onValueChange={(id) => onChange({ tenantId: id, branchId: '' })}
          />
        )}
      </Field>
      <Field label="Branch">
        {(aria) => (
          <SearchSelect
            {...aria}
            disabled={!tenantId}
            options={[UNSAID, ...branches.map(({ id, name }) => ({ value: id, label: name }))]}
            value={branchId}
            onValueChange={(id) => onChange({ tenantId, branchId: id })}
          />
        )}
      </Field>
    </>
  )
}
