/*
 * Shows the saved versions of one product's recipe in a dialog. The outer component keeps no
 * state: the caller decides whether it is open and is told when it should close. The inner one
 * reads the versions by product id and settles on an error, a placeholder, an empty state or the
 * list, where VersionLines draws the lines kept with a version.
 */
import { useQuery } from '@tanstack/react-query'
import { dateTime } from '@/shared/officeText'
import { State } from '@/ui/figures/State'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import type { RecipeProduct } from './recipes'
import { versionsQuery } from './recipeVersions'
import { VersionLines } from './VersionLines'

interface VersionHistoryProps {
  product: RecipeProduct
  open: boolean
  onClose: () => void
}

export function VersionHistory({ product, open, onClose }: VersionHistoryProps) {
  // The dialog hands over the state it wants next. True stops at the `||`, so onClose runs on
  // false alone, and the dialog stays open until the caller passes `open` as false.
  return (
    <Dialog open={open} onOpenChange={(next) => next || onClose()}>
      <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Recipe Version History — {product.name}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <Versions productId={product.id} />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

function Versions({ productId }: { productId: string }) {
  const { data: versions, error, refetch } = useQuery(versionsQuery(productId))
  // An error takes the screen while there is nothing to show. If a later refetch fails, React
  // Query still holds the earlier data and the list stays.
  if (error && !versions) return <LoadError what="The versions" error={error} onRetry={refetch} />
  if (!versions) return <Skeleton className="h-40" aria-label="Loading…" />
  // An empty array is truthy, so it gets past the loading check above and needs its own answer.
  if (versions.length === 0) {
    return (
      <EmptyState title="No versions saved yet." description='Click "Save Version" to create a snapshot.' />
    )
  }
  // The order is the one the query returns. A version without a snapshot still gets its table,
  // with no lines and a total of zero.
  return (
    <ol className="grid gap-8">
      {versions.map((version) => (
        <li key={version.id} className="min-w-0">
          <p className="flex flex-wrap items-baseline gap-x-3">
            <span className="font-semibold">v{version.version_number}</span>
            <span className="tabular-nums">{dateTime(version.created_at)}</span>
            <State>{version.is_active ? 'Active' : 'Archived'}</State>
          </p>
          <p className="text-muted-foreground">{version.change_summary}</p>
          <p className="mb-2 text-muted-foreground">{version.notes}</p>
          <VersionLines lines={version.snapshot ?? []} />
        </li>
      ))}
    </ol>
  )
}
