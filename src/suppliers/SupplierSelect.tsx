import { useQuery } from '@tanstack/react-query'
import { SearchSelect, type SearchSelectProps } from '@/ui/fields/SearchSelect'
import { activeSuppliers } from './suppliers'

type SupplierSelectProps = Omit<SearchSelectProps<string>, 'options'> & {
  tenantId: string
  /** Offers to name nobody, in these words. */
  none?: string
}

/** Names one of the company's suppliers, and nothing more of him. */
export function SupplierSelect({ tenantId, none, ...props }: SupplierSelectProps) {
  const { data: suppliers = [], error, isSuccess } = useQuery(activeSuppliers(tenantId))
  return (
    <SearchSelect
      placeholder={error ? 'The suppliers could not be read' : 'Select supplier'}
      {...props}
      createsFirst={isSuccess}
      options={[
        ...(none ? [{ value: '', label: none }] : []),
        ...suppliers.map(({ id, name }) => ({ value: id, label: name })),
      ]}
    />
  )
}
