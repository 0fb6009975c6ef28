/*
 * Warns about products that no branch lists and offers to list them at the active branches with
 * one press. The number of such products is read first, and the branches are asked for only if
 * there are some. The save then refreshes the product queries.
 */
import { useQuery } from '@tanstack/react-query'
import { activeBranchesOf } from '@/core/companyBranches'
import { Button } from '@/ui/Button'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import { listUnlistedProducts, PRODUCT_QUERIES, readUnlistedProducts } from './products'

/**
 * For 30 seconds a count already read is taken as fresh, so mounting the warning again does not
 * read it again.
 */
const FRESH_MS = 30_000
/** More names than that say less than their number. */
const NAMED = 5

/** Tells head office of products that no branch sells, and lists them everywhere. */
export function UnlistedProducts({ tenantId }: { tenantId: string }) {
  const { data: unlisted } = useQuery({
    queryKey: ['products', 'unlisted', tenantId],
    queryFn: () => readUnlistedProducts(tenantId),
    enabled: Boolean(tenantId),
    staleTime: FRESH_MS,
  })
  // Zero while loading, which also keeps the branch query below switched off.
  const count = unlisted?.count ?? 0
  const { data: branches = [] } = useQuery({ ...activeBranchesOf(tenantId), enabled: count > 0 })
  const { mutate, isPending } = useSave(() => listUnlistedProducts(tenantId), {
    success: ({ products, branches }) => `Assigned ${products} product(s) to ${branches} branch(es)`,
    refresh: PRODUCT_QUERIES,
  })
  // Nothing appears while either answer is missing, nor for a tenant without active branches, as
  // the button would have nowhere to assign to.
  if (!unlisted || count === 0 || branches.length === 0) return null
  return (
    <Alert
      variant="warning"
      title={`${count} product${count === 1 ? '' : 's'} not visible at any branch`}
      actions={
        <Button size="sm" variant="outline" disabled={isPending} onClick={() => mutate()}>
          {isPending
            ? 'Assigning...'
            : `Assign to all ${branches.length} branch${branches.length === 1 ? '' : 'es'}`}
        </Button>
      }
    >
      These products exist in your catalogue but were never assigned to a store, so they will not appear on
      the POS or in branch product lists.
      {count <= NAMED && ` ${unlisted.names.join(', ')}.`}
    </Alert>
  )
}
