import { useQuery } from '@tanstack/react-query'
import { activeBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { bookFor, keptBooksOf } from '@/finance/ledger/books'
import { useAddress } from '@/ui/useAddress'

/**
 * Whose figures the reports show. What was chosen stands in the address, so a link opens what its sender has seen. The
 * back office itself stands there as `branch`: head office looks at a `store` without going to it.
 */
export function useReportPlace(tenantId: string, fixedBranchId: string | undefined) {
  const { branchId: ownBranchId, branchName } = usePortalContext().context
  const [params, change] = useAddress()
  const branches = useQuery({ ...activeBranchesOf(tenantId), enabled: !fixedBranchId }).data
  const { data: books, error, refetch } = useQuery(keptBooksOf(tenantId))

  const branchId = fixedBranchId ?? params.get('store') ?? ''
  const branch = branches?.find(({ id }) => id === branchId)
  const book = bookFor(books, params.get('book'), ownBranchId)
  const choose = (name: 'store' | 'book') => (id: string) =>
    change((now) => {
      if (id) now.set(name, id)
      else now.delete(name)
    })

  return {
    branches: fixedBranchId ? [] : branches,
    branchId,
    branchName: !branchId ? 'All branches' : fixedBranchId ? branchName : branch?.name,
    chooseBranch: choose('store'),
    books,
    booksError: error,
    readBooks: refetch,
    book,
    chooseBook: choose('book'),
  }
}

export type ReportPlaceChoice = ReturnType<typeof useReportPlace>
