import { type ReactNode, useMemo, useRef, useState } from 'react'
import { Dialog, DialogContent } from '@/ui/layers/Dialog'
import { SheetContent } from '@/ui/layers/Sheet'
import { type RecordFrame, RecordFrameContext } from './frame'

export interface FormDialogProps {
  open: boolean
  /** Called once nothing is lost by it. */
  onClose: () => void
  /** A sheet stands at the side and leaves the list in sight. */
  as?: 'dialog' | 'sheet'
  className?: string
  refresh?: readonly string[]
  onSaved?: RecordFrame['onSaved']
  children: ReactNode
}

/** A dialog around a `RecordForm`. It asks before Escape, a click beside it or Back throws typed work away. */
export function FormDialog(props: FormDialogProps) {
  const { open, onClose, as = 'dialog', className, refresh, onSaved = onClose, children } = props
  const guard = useRef<RecordFrame['guard']['current']>(null)
  const latest = useRef({ onClose, onSaved })
  latest.current = { onClose, onSaved }
  const frame = useMemo(
    (): RecordFrame => ({
      kind: 'dialog',
      guard,
      refresh,
      onSaved: (id, isNew) => latest.current.onSaved(id, isNew),
      async leave() {
        if (!guard.current || (await guard.current())) latest.current.onClose()
      },
    }),
    [refresh],
  )
  const Content = as === 'sheet' ? SheetContent : DialogContent
  return (
    <Dialog open={open} onOpenChange={(next) => next || void frame.leave()}>
      <Content className={className} aria-describedby={undefined}>
        <RecordFrameContext value={frame}>{useLastWhileClosing(open, children)}</RecordFrameContext>
      </Content>
    </Dialog>
  )
}

/** While a dialog fades, it shows what it held: what it was opened for is gone by then. */
function useLastWhileClosing(open: boolean, children: ReactNode): ReactNode {
  const [last, setLast] = useState(children)
  if (open && last !== children) setLast(children)
  return open ? children : last
}
