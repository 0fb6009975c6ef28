import { backendClient } from '@/core/backendClient'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { linesSchema } from './journalLines'

export const journalsOf = (bookId: string) => () =>
  backendClient
    .from('journal_entries')
    .select(
      'id, entry_date, entry_number, reference, description, source_module, is_posted, branch:branches(name), author:profiles(full_name)',
    )
    .eq('book_id', bookId)

export type Journal = RowOf<ReturnType<typeof journalsOf>>

export const journalSchema = z.object({
  entry_date: z.string().check(z.minLength(1, 'Enter the day')),
  reference: z.string(),
  branch_id: z.string(),
  description: z.string(),
  lines: linesSchema,
})

export const postJournal =
  (bookId: string) =>
  async ({ id, values }: RecordChange<z.output<typeof journalSchema>>) => {
    const { lines, branch_id, ...entry } = values
    await backendClient
      .rpc('post_journal', {
        _book_id: bookId,
        _entry: { id, ...entry, branch_id: branch_id || null },
        _lines: lines.map(({ debit, credit, account_id, description, tax_code, class_id, project_id }) => ({
          account_id,
          amount: debit || -(credit ?? 0),
          description: description || null,
          tax_code: tax_code || null,
          class_id: class_id || null,
          project_id: project_id || null,
        })),
      })
      .throwOnError()
  }
