import { useQuery } from '@tanstack/react-query'
import { Button } from '@/ui/Button'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { linkStore, storesOf } from './newBook'

/** What these sell reaches no book until they are linked to one. */
export function StoresWithoutBook({ bookId, tenantId }: BookProps) {
  const { data: stores = [] } = useQuery(storesOf(tenantId))
  const linking = useSave(linkStore, {
    success: { title: 'Store linked', description: 'What it sells is posted from now on.' },
    refresh: ['branches', 'accounting_books'],
  })
  const unlinked = stores.filter(({ book_id }) => !book_id)
  if (unlinked.length === 0) return null
  return (
    <Alert variant="warning" title="These stores have no book, so nothing that they sell is posted">
      <ul className="mt-1 grid gap-1">
        {unlinked.map(({ id, name }) => (
          <li key={id} className="flex flex-wrap items-center gap-x-3">
            {name}
            <Button
              size="sm"
              variant="outline"
              disabled={linking.isPending}
              onClick={() => linking.mutate({ bookId, branchId: id })}
            >
              Link to this book
            </Button>
          </li>
        ))}
      </ul>
    </Alert>
  )
}
