import type { Visitor } from '@/backoffice/tabs/officePage'

/** A store may sell into a book that others keep. Where the company has none yet, whoever comes may begin one. */
export async function keepsSomeBook({ tenantId }: Visitor): Promise<boolean> {
  if (!tenantId) return true
  const { booksOf, keptBooksOf } = await import('./books')
  const [kept, all] = await Promise.all([keptBooksOf(tenantId).queryFn(), booksOf(tenantId).queryFn()])
  return kept.length > 0 || all.length === 0
}
