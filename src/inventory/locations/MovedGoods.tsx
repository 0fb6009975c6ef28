/*
 * Shows the goods of one transfer within a branch in a dialog. The caller decides which: a
 * transfer opens the dialog and null closes it. The heading, the two places and the status come
 * from the transfer as given, while the items are queried by its id once there is one.
 */
import { useQuery } from '@tanstack/react-query'
import { figure } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { type LocationTransfer, locationTransferLines } from './locations'

interface MovedGoodsProps {
  /** Closed without one. */
  transfer: LocationTransfer | null
  /**
   * Called when the dialog asks to be closed. It stays open until the caller sets transfer to
   * null.
   */
  onClose: () => void
}

/** What has to be carried to the other place, or was. */
export const MovedGoods = ({ transfer, onClose }: MovedGoodsProps) => (
  <Dialog open={transfer !== null} onOpenChange={(open) => open || onClose()}>
    <DialogContent>
      <DialogHeader>
        <DialogTitle>{transfer?.reference}</DialogTitle>
        <DialogDescription>
          {transfer &&
            `${transfer.from?.name ?? '—'} → ${transfer.to?.name ?? '—'}, ${transfer.status.replace('_', ' ')}`}
        </DialogDescription>
      </DialogHeader>
      <DialogBody>{transfer && <Goods transferId={transfer.id} />}</DialogBody>
    </DialogContent>
  </Dialog>
)

function Goods({ transferId }: { transferId: string }) {
  // This component is rendered only with a transfer, so there is always an id to ask for.
  const { data, error, refetch } = useQuery(locationTransferLines(transferId))
  // Checked before the data, so that a failed first read shows its error and a way to retry, not a
  // skeleton that never ends.
  if (error) return <LoadError what="The list of items" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-24" />
  return (
    <Table>
      <TableHeader>
        <TableRow>
          <TableHead>Product</TableHead>
          <TableHead className="max-sm:hidden">SKU</TableHead>
          <TableHead numeric>Qty</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {data.map(({ id, products, qty_sent }) => (
          <TableRow key={id}>
            <TableCell>{products?.name ?? '—'}</TableCell>
            <TableCell className="max-sm:hidden">{products?.sku ?? '—'}</TableCell>
            <TableCell numeric>{figure(qty_sent ?? 0)}</TableCell>
          </TableRow>
        ))}
      </TableBody>
    </Table>
  )
}
