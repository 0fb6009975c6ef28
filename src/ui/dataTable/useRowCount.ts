import { useQuery } from '@tanstack/react-query'
import { count as written } from '@/shared/officeText'
import { countRows, keyOf, type RowSource } from '@/ui/dataTable/backendRows'

/** How many rows a list has, for the badge of its tab. The list itself asks the same, so it is asked once. */
export function useRowCount<Row>(source: RowSource<Row>): string | undefined {
  const wanted = {
    source,
    search: '',
    searched: [],
    filters: [],
    sort: { key: 'id', direction: 'asc' } as const,
  }
  const [table, list, found] = keyOf(wanted)
  const { data } = useQuery({
    queryKey: [table, list, 'count', found],
    queryFn: ({ signal }) => countRows(wanted, signal),
  })
  return data === undefined ? undefined : written(data)
}
