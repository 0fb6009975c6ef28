/*
 * Offers the steps of a transfer to the screens: who is next, dispatching, and cancelling after a
 * question. Both steps save through `useSave` and refresh the same lists, because either can
 * change stock as well as the transfer. Receiving isn't among them, though `isNext` also tells
 * whether the destination is to act.
 */
import { useCallback } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { worksAt } from '@/frame/permissions/rightsWatch'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { cancelTransfer, dispatchTransfer, type Transfer } from './transfers'

/** What a transfer's goods change, here and at the other branch. */
export const MOVED_BY_TRANSFERS = ['transfer_headers', 'transfer_lines', 'branch_stock', 'stock_list']

export function useTransferSteps() {
  const { tenantId } = usePortalContext().context
  const { data: rights } = useOwnRights()
  /** The source sends the goods, and the destination counts what has come. */
  const isNext = useCallback(
    ({ status, from_branch_id, to_branch_id }: Transfer) => {
      // Every status but `draft` points to the destination, finished ones included.
      const branchId = status === 'draft' ? from_branch_id : to_branch_id
      // Until the rights have loaded the answer is no.
      return Boolean(rights && worksAt(rights, { type: 'branch', tenantId, branchId }))
    },
    [rights, tenantId],
  )
  const dispatching = useSave(({ id }: Transfer) => dispatchTransfer(id), {
    success: { title: 'Success', description: 'Transfer marked as in transit' },
    failure: 'Error',
    refresh: MOVED_BY_TRANSFERS,
  })
  const cancelling = useSave(cancelTransfer, {
    success: { title: 'Success', description: 'Transfer marked as cancelled' },
    failure: 'Error',
    refresh: MOVED_BY_TRANSFERS,
  })
  async function cancel(transfer: Transfer) {
    // Only a transfer on its way has taken stock, so the question names a different consequence
    // for a draft.
    const agreed = await confirm({
      title: `Cancel ${transfer.transfer_number}?`,
      consequence:
        transfer.status === 'in_transit'
          ? 'Stock will be returned to the source branch.'
          : 'Nothing has left the source branch yet.',
      action: 'Cancel transfer',
      cancel: 'Keep it',
      destructive: true,
    })
    // A refusal ends here, and no request is sent.
    return agreed && cancelling.attempt(transfer)
  }
  return {
    dispatch: dispatching.mutate,
    cancel,
    isNext,
    isPending: dispatching.isPending || cancelling.isPending,
  }
}
