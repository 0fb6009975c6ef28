import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { Dialog, DialogContent, DialogTitle } from '@/ui/layers/Dialog'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { WHOLE } from '../payment/sheet'

interface CountSheetProps {
  title: string
  onOpenChange: (open: boolean) => void
  children: ReactNode
}

/** The whole screen for whoever counts money, under a line with what is counted. */
export function CountSheet({ title, onOpenChange, children }: CountSheetProps) {
  return (
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent
        {...TAKES_NO_SCANS}
        className={cn(WHOLE, 'p-4 pt-2')}
        holdsPage={false}
        aria-describedby={undefined}
        // A field would take the first digit, which belongs to the notes.
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          ;(event.currentTarget as HTMLElement).focus()
        }}
      >
        <DialogTitle className="flex h-10 shrink-0 items-center text-xl">{title}</DialogTitle>
        {children}
      </DialogContent>
    </Dialog>
  )
}
