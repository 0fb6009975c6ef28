import { backendClient } from '@/core/backendClient'

export interface LineTags {
  taxCodes: readonly { code: string; rate: number }[]
  classes: readonly { id: string; code: string; name: string }[]
  projects: readonly { id: string; code: string; name: string }[]
}

export const NO_TAGS: LineTags = { taxCodes: [], classes: [], projects: [] }

/** What the lines of a book can be marked with, for its VAT returns and its profit by class or project. */
export const lineTagsOf = (bookId: string) => ({
  queryKey: ['finance_classes', 'tags', bookId],
  async queryFn(): Promise<LineTags> {
    const of = (table: 'finance_classes' | 'finance_projects') =>
      backendClient.from(table).select('id, code, name').eq('book_id', bookId).order('code').throwOnError()
    const [{ data: taxCodes }, { data: classes }, { data: projects }] = await Promise.all([
      backendClient
        .from('tax_codes')
        .select('code, rate')
        .eq('book_id', bookId)
        .eq('is_active', true)
        .order('code')
        .throwOnError(),
      of('finance_classes'),
      of('finance_projects'),
    ])
    return { taxCodes, classes, projects }
  },
})
