import { backendClient } from '@/core/backendClient'
import type { RowOf } from '@/ui/DataTable'

export const journalsOf = (bookId: string) => () =>
  backendClient
    .from('journal_entries')
    .select(
      'id, entry_date, entry_number, reference, description, source_module, is_posted, branch:branches(name), author:profiles(full_name)',
    )
    .eq('book_id', bookId)

export type Journal = RowOf<ReturnType<typeof journalsOf>>
