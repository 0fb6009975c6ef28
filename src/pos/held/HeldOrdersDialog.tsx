import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { CartLine } from '@/sale/cart/cartLine'
import { Badge } from '@/ui/figures/Badge'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { HeldTab } from './HeldTab'
import { type HeldOrder, isKioskVoucher, readOrdersOfBranch, readOrdersOnDevice } from './heldOrders'
import { VoucherTab } from './VoucherTab'

export interface HeldOrdersDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  branchId: string
  currentCart: CartLine[]
  /** True when the order has left the screen and stands in the list. */
  onHoldCurrent: (label: string) => Promise<boolean>
  /** True when the order is on the screen. */
  onRecall: (order: HeldOrder) => Promise<boolean>
  onRemove: (order: HeldOrder) => Promise<void>
}

/** Orders that wait for their customers, and those that customers have put together at a kiosk. */
export function HeldOrdersDialog({ open, onOpenChange, ...props }: HeldOrdersDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined} className="h-[44rem] max-w-4xl">
        <DialogHeader>
          <DialogTitle>Held Orders & Kiosk Vouchers</DialogTitle>
        </DialogHeader>
        <HeldOrders {...props} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

type HeldOrdersProps = Omit<HeldOrdersDialogProps, 'open' | 'onOpenChange'> & { onClose: () => void }

function HeldOrders({ branchId, currentCart, onHoldCurrent, onRecall, onRemove, onClose }: HeldOrdersProps) {
  const held = useHeldOrders(branchId)
  const vouchers = useKioskVouchers(branchId)
  const [busyId, setBusyId] = useState<string | null>(null)

  /** One at a time: a second tap must not bring a second order. */
  async function run(order: HeldOrder, action: () => Promise<unknown>) {
    if (busyId) return
    setBusyId(order.id)
    await action().finally(() => setBusyId(null))
  }
  const cards = {
    busyId,
    onRecall: (order: HeldOrder) => void run(order, async () => (await onRecall(order)) && onClose()),
    onRemove: (order: HeldOrder) => void run(order, () => onRemove(order)),
  }

  return (
    <Tabs defaultValue="held" className="min-h-0 flex-1 gap-2">
      <TabsList className="mx-4 sm:mx-6">
        <TabsTrigger value="held">
          Held <Count of={held.orders} />
        </TabsTrigger>
        <TabsTrigger value="vouchers">
          Kiosk Vouchers <Count of={vouchers.orders} />
        </TabsTrigger>
      </TabsList>
      <TabsContent value="held" asChild>
        <DialogBody>
          <HeldTab {...held} {...cards} lineCount={currentCart.length} onHold={onHoldCurrent} />
        </DialogBody>
      </TabsContent>
      <TabsContent value="vouchers" asChild>
        <DialogBody>
          <VoucherTab {...vouchers} {...cards} held={held.orders} />
        </DialogBody>
      </TabsContent>
    </Tabs>
  )
}

function Count({ of: orders }: { of: HeldOrder[] | undefined }) {
  return (
    orders &&
    orders.length > 0 && (
      <Badge variant="secondary" className="tabular-nums">
        {orders.length}
      </Badge>
    )
  )
}

/** What the branch holds, and what is still on this device alone. */
function useHeldOrders(branchId: string) {
  const isOnline = navigator.onLine
  const onDevice = useQuery({
    queryKey: ['held-orders', branchId, 'device'],
    queryFn: () => readOrdersOnDevice(branchId),
  })
  const ofBranch = useQuery({
    queryKey: ['held-orders', branchId],
    queryFn: async () => (await readOrdersOfBranch(branchId)).filter((order) => !isKioskVoucher(order)),
    enabled: isOnline,
  })
  const local = onDevice.data ?? []
  const uploaded = new Set(local.map((order) => order.server_id))
  const others = isOnline ? (ofBranch.data ?? []).filter(({ id }) => !uploaded.has(id)) : []
  // On a line that hangs the till's own orders are there all the same.
  const isPending = onDevice.isPending || (isOnline && ofBranch.isPending && local.length === 0)
  return {
    orders: isPending ? undefined : [...local, ...others],
    isFailed: !isOnline || ofBranch.isError,
    retry: ofBranch.refetch,
  }
}

/** The customer walks from the kiosk to the till: his order has to be there before him. */
const VOUCHERS_EVERY_MS = 5000

function useKioskVouchers(branchId: string) {
  const isOnline = navigator.onLine
  const { data, isError, refetch } = useQuery({
    queryKey: ['kiosk-vouchers', branchId],
    queryFn: async () => (await readOrdersOfBranch(branchId)).filter(isKioskVoucher),
    enabled: isOnline,
    refetchInterval: VOUCHERS_EVERY_MS,
  })
  return {
    orders: isOnline ? (data ?? (isError ? [] : undefined)) : [],
    isFailed: !isOnline || isError,
    retry: refetch,
  }
}
