/*
 * Lets the cashier pick one of the branch's sales and print its receipt again. One tab lists the
 * sales of the present trading day, the other searches for them, and both look through the same
 * sources. Whatever is chosen in either goes to one print function, whose busy id is held above
 * the tabs, so a copy being printed in one also holds up the other. Typing while the first tab is
 * shown leads over to the search.
 */
import { Receipt } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { sastDateString } from '@/shared/tradingDay'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { EmptyState } from '@/ui/page/EmptyState'
import { Skeleton } from '@/ui/page/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { findAll, findOnDevice } from './deviceSales'
import type { FoundSale } from './findSales'
import { reprintInvoice } from './reprint'
import { SaleFinder, SaleList, type SaleListActions } from './SaleFinder'
import { useFoundSales } from './useFoundSales'

/** Prints a receipt once more, also without a line. */
export function TodaysInvoicesDialog() {
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const { open, onOpenChange } = useTillDialog('reprint')
  // Stands below the hooks, which must run in the same order at every render, with or without a
  // session.
  if (!branchId) return null
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="h-176 max-w-4xl">
        <DialogHeader>
          <DialogTitle>Reprint Receipt</DialogTitle>
          <DialogDescription>
            Reprint recent receipts from the cloud when online, or from this terminal when offline.
          </DialogDescription>
        </DialogHeader>
        <Receipts branchId={branchId} />
      </DialogContent>
    </Dialog>
  )
}

function Receipts({ branchId }: { branchId: string }) {
  const till = useTill()
  const [tab, setTab] = useState('today')
  const [busyId, setBusyId] = useState<string | null>(null)

  /** One at a time: a second tap must not print a second copy. */
  async function print(sale: FoundSale) {
    if (busyId) return
    setBusyId(sale.id)
    // Frees the lists after a failed print too; otherwise no further receipt could be chosen.
    await reprintInvoice(till, sale).finally(() => setBusyId(null))
  }
  const printing = { branchId, busyId, action: 'Print', onChoose: (sale: FoundSale) => void print(sale) }

  /** Before the key is written: the search takes the focus, and with it a scanned receipt from its first letter. */
  function leadToSearch({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) {
    // Named keys such as "Enter" or "Tab" are longer than one character and keep their own effect,
    // as do shortcuts like Ctrl+C. A space is left alone because it presses the focused button.
    const isTyped = key.length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey
    if (isTyped && tab === 'today') flushSync(() => setTab('search'))
  }

  return (
    <Tabs value={tab} onValueChange={setTab} onKeyDown={leadToSearch} className="min-h-0 flex-1 gap-2">
      <TabsList className="mx-4 sm:mx-6">
        <TabsTrigger value="today">Today</TabsTrigger>
        <TabsTrigger value="search">Search</TabsTrigger>
      </TabsList>
      <TabsContent value="today" asChild>
        <DialogBody>
          <Today {...printing} />
        </DialogBody>
      </TabsContent>
      <TabsContent value="search" asChild>
        <DialogBody className="flex flex-col overflow-hidden">
          <SaleFinder
            {...printing}
            sources={SOURCES}
            placeholder="Invoice # or scan barcode..."
            noneText="No invoices found for that search"
          />
        </DialogBody>
      </TabsContent>
    </Tabs>
  )
}

const SOURCES = { live: findAll, kept: findOnDevice }

/**
 * Takes the place of the 50 that the device shows by itself, and goes to the backend as its limit
 * too.
 */
const MOST_SHOWN = { limit: 100 }

function Today({ branchId, ...printing }: SaleListActions & { branchId: string }) {
  // A day without a time spans the whole trading day, from its start to its end.
  const today = { text: '', day: sastDateString(), time: '' }
  const { sales, isSettled } = useFoundSales({ branchId, filter: MOST_SHOWN, sources: SOURCES }, today)
  // Sales are shown as soon as there are some, settled or not. An empty list counts as "none
  // today" only once the search has settled; until then placeholders stand there.
  if (sales?.length) return <SaleList sales={sales} {...printing} />
  if (isSettled) return <EmptyState icon={Receipt} title="No invoices for today yet" />
  return [0, 1, 2, 3, 4].map((at) => <Skeleton key={at} className="mb-2 h-15" />)
}
