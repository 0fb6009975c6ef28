import { backendClient } from '@/core/backendClient'

export interface LineTags {
  taxCodes: readonly { code: string; rate: number }[]
  classes: readonly { id: string; code: string; name: string }[]
  projects: readonly { id: string; code: string; name: string }[]
}

export const NO_TAGS: LineTags = { taxCodes: [], classes: [], projects: [] }

export const taxCodesOf = (bookId: string) => ({
  queryKey: ['tax_codes', 'active', bookId],
  async queryFn() {
    const { data } = await backendClient
      .from('tax_codes')
      .select('code, rate')
      .eq('book_id', bookId)
      .eq('is_active', true)
      .order('code')
      .throwOnError()
    return data
  },
})

/** What the lines of a book can be marked with, for its VAT returns and its profit by class or project. */
export const lineTagsOf = (bookId: string) => ({
  queryKey: ['finance_classes', 'tags', bookId],
  async queryFn(): Promise<LineTags> {
    const of = (table: 'finance_classes' | 'finance_projects') =>
      backendClient.from(table).select('id, code, name').eq('book_id', bookId).order('code').throwOnError()
    const [taxCodes, { data: classes }, { data: projects }] = await Promise.all([
      taxCodesOf(bookId).queryFn(),
      of('finance_classes'),
      of('finance_projects'),
    ])
    return { taxCodes, classes, projects }
  },
})
