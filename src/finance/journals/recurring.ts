import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { insertWithLines, type Row, updateExpected } from '@/core/writes'
import { newId } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { linesSchema } from './journalLines'

export type Template = Row<'recurring_journals'>

export const templatesOf = (bookId: string) => ({
  queryKey: ['recurring_journals', bookId],
  queryFn: () =>
    readAllPages<Template>((from, to) =>
      backendClient
        .from('recurring_journals')
        .select('*')
        .eq('book_id', bookId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

export const FREQUENCIES = [
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
  { value: 'quarterly', label: 'Quarterly' },
  { value: 'annually', label: 'Annually' },
] as const

export const templateSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  frequency: z.enum(['weekly', 'monthly', 'quarterly', 'annually']),
  description: z.string(),
  next_run_date: z.string().check(z.minLength(1, 'Enter the day')),
  lines: linesSchema,
})

export const saveTemplate =
  (bookId: string) =>
  async ({ id, values }: RecordChange<z.output<typeof templateSchema>>) => {
    const { lines, ...template } = values
    await insertWithLines(
      { table: 'recurring_journals', row: { id, book_id: bookId, ...template } },
      {
        table: 'recurring_journal_lines',
        rows: lines.map(({ account_id, debit, credit, description }) => ({
          id: newId(),
          recurring_journal_id: id,
          account_id,
          debit: debit ?? 0,
          credit: credit ?? 0,
          description: description || null,
        })),
      },
    )
  }

export const switchTemplate = ({ id, is_active }: Template) =>
  updateExpected('recurring_journals', id, {}, { is_active: !is_active })

/** Posts it unless somebody has done so since the template was read: then it answers null. */
export async function runTemplate({ id, next_run_date }: Template): Promise<string | null> {
  const { data } = await backendClient
    .rpc('run_recurring_journal', { _id: id, _seen: next_run_date })
    .throwOnError()
  return data
}

export async function runDueTemplates(bookId: string) {
  const { data } = await backendClient
    .rpc('fn_run_due_recurring_journals', { p_book_id: bookId })
    .throwOnError()
  return data as { created: number; skipped_unbalanced: number }
}

export function runText({ created, skipped_unbalanced }: Awaited<ReturnType<typeof runDueTemplates>>) {
  const skipped = skipped_unbalanced > 0 ? ` (skipped ${skipped_unbalanced} unbalanced)` : ''
  return `Posted ${created} due template${created === 1 ? '' : 's'}${skipped}`
}
