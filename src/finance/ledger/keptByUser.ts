import { queryClient } from '@/core/routes/queryClient'
import type { Visitor } from '@/frame/tabs/officePage'

/**
 * A store may sell into a book that others keep. Where the company has none yet, whoever comes may begin one. Several pages ask
 * for each menu: together they read the books once.
 */
export async function keepsSomeBook({ tenantId }: Visitor): Promise<boolean> {
  if (!tenantId) return true
  const { booksOf, keptBooksOf } = await import('./books')
  const [kept, all] = await Promise.all([
    queryClient.fetchQuery(keptBooksOf(tenantId)),
    queryClient.fetchQuery(booksOf(tenantId)),
  ])
  return kept.length > 0 || all.length === 0
}
