import type { ReactNode } from 'react'
import { CARD } from '@/ui/ground'
import { Dialog, DialogBody, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { SheetContent } from '@/ui/layers/Sheet'
import { useMediaQuery } from '@/ui/useMediaQuery'

/** Beside what they belong to, properties have room from here on. */
const HAS_ROOM = '(min-width: 80rem)'

export const useHasRoom = () => useMediaQuery(HAS_ROOM)

interface SidePanelProps {
  title: string
  /** Says what to choose while nothing is. */
  hint: string
  isOpen: boolean
  onClose: () => void
  children: ReactNode
}

/** The properties of what is chosen: beside it, and on small screens in a sheet over it. */
export function SidePanel({ title, hint, isOpen, onClose, children }: SidePanelProps) {
  if (useHasRoom()) {
    return (
      <aside
        aria-label={title}
        className={`sticky top-16 max-h-[calc(100dvh-5rem)] self-start overflow-y-auto p-3 ${CARD}`}
      >
        <h2 className="mb-3 font-semibold">{title}</h2>
        {isOpen ? children : <p className="text-muted-foreground">{hint}</p>}
      </aside>
    )
  }
  return (
    <Dialog open={isOpen} onOpenChange={(next) => next || onClose()}>
      <SheetContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <DialogBody>{isOpen && children}</DialogBody>
      </SheetContent>
    </Dialog>
  )
}
