import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { SearchSelect, type SearchSelectProps } from '@/ui/SearchSelect'

const activeOf = (bookId: string) => ({
  queryKey: ['fin_suppliers', 'active', bookId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('fin_suppliers')
        .select('id, name')
        .eq('book_id', bookId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

type CreditorSelectProps = Omit<SearchSelectProps<string>, 'options'> & {
  bookId: string
  /** Offers to name nobody, in these words. */
  none?: string
}

export function CreditorSelect({ bookId, none, ...props }: CreditorSelectProps) {
  const { data: suppliers = [], error } = useQuery(activeOf(bookId))
  return (
    <SearchSelect
      placeholder={error ? 'The suppliers could not be read' : 'Select supplier'}
      {...props}
      options={[
        ...(none ? [{ value: '', label: none }] : []),
        ...suppliers.map(({ id, name }) => ({ value: id, label: name })),
      ]}
    />
  )
}
