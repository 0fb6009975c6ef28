import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { SearchSelect, type SearchSelectProps } from '@/ui/SearchSelect'

/** Of all books: who is known to one of them also brings goods to stores that sell into another. */
const activeOf = (tenantId: string) => ({
  queryKey: ['fin_suppliers', 'of-company', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('fin_suppliers')
        .select('id, name')
        .eq('tenant_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

type CreditorSelectProps = Omit<SearchSelectProps<string>, 'options'> & {
  tenantId: string
  /** Offers to name nobody, in these words. */
  none?: string
}

export function CreditorSelect({ tenantId, none, ...props }: CreditorSelectProps) {
  const { data: suppliers = [], error, isSuccess } = useQuery(activeOf(tenantId))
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
