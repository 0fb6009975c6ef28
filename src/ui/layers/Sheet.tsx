import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'
import { DialogWindow } from '@/ui/layers/Dialog'

/** A dialog at the edge of the screen, in place of `DialogContent`; the parts inside are the dialog's own. */
export function SheetContent({
  side = 'right',
  className,
  ...props
}: ComponentProps<typeof DialogWindow> & { side?: 'left' | 'right' }) {
  return (
    <DialogWindow
      className={cn(
        'inset-y-0 w-full border-y-0 data-[state=closed]:animate-slide-out data-[state=open]:animate-slide-in sm:max-w-md',
        side === 'right' ? 'right-0 border-r-0' : 'left-0 border-l-0 [--slide-from:-100%]',
        className,
      )}
      {...props}
    />
  )
}
