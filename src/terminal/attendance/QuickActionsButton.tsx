/*
 * Shows a button that opens the quick actions. The dialog is imported on demand and mounted only
 * while `open` is true, so its code isn't part of this module and its state starts afresh at each
 * opening.
 */
import { Clock } from 'lucide-react'
import { Suspense, useState } from 'react'
import { onDemand } from '@/shared/onDemand'
import { Button } from '@/ui/Button'

const QuickActionsDialog = onDemand(() => import('./QuickActionsDialog'))

export function QuickActionsButton({ children }: { children: string }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button
        variant="outline"
        size="lg"
        className="w-full whitespace-normal px-4 leading-5"
        onClick={() => setOpen(true)}
      >
        <Clock />
        {children}
      </Button>
      {open && (
        <Suspense>
          <QuickActionsDialog open onOpenChange={setOpen} />
        </Suspense>
      )}
    </>
  )
}
