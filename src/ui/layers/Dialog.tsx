import { X } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import { type ComponentProps, useLayoutEffect } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Ground } from '@/ui/ground'
import { BackCloses } from '@/ui/layers/BackCloses'
import { FocusBefore, useFocusBack } from '@/ui/layers/FocusBack'

export const Dialog = Primitive.Root
export const DialogTrigger = Primitive.Trigger
export const DialogClose = Primitive.Close

interface ContentProps extends ComponentProps<typeof Primitive.Content> {
  /**
   * Off where the page under the dialog can't scroll anyway: holding it still makes the browser work out the style of
   * everything on it, twice.
   */
  holdsPage?: boolean
}

const BACKDROP = 'fixed inset-0 z-50 bg-black/50'

/**
 * Takes every touch beside the dialog itself. What lies below needn't be told that it takes none, which the browser
 * would pass on to each element of it, when the dialog opens and again when it closes.
 */
function LightBackdrop(props: ComponentProps<'div'>) {
  useLayoutEffect(() => {
    const page = document.getElementById('root')
    page?.style.setProperty('pointer-events', 'auto')
    // The dialog frees the page only after this.
    return () => void setTimeout(() => page?.style.removeProperty('pointer-events'))
  }, [])
  return <div {...props} className={cn(BACKDROP, 'pointer-events-auto animate-fade-in')} />
}

/** The window over the darkened page that dialogs and side sheets are made of. */
export function DialogWindow({
  className,
  children,
  onInteractOutside,
  onCloseAutoFocus,
  holdsPage = true,
  ...props
}: ContentProps) {
  const { before, giveBack } = useFocusBack(onCloseAutoFocus)
  return (
    <Primitive.Portal>
      {holdsPage ? (
        <Primitive.Overlay
          className={cn(BACKDROP, 'data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in')}
        />
      ) : (
        <LightBackdrop />
      )}
      <Primitive.Content
        className={cn(
          'fixed z-50 flex flex-col border bg-card text-card-foreground shadow-popup outline-none',
          className,
        )}
        onInteractOutside={(event) => {
          // Whoever closes a message over the dialog doesn't mean the dialog.
          if ((event.target as Element).closest('[data-sonner-toaster]')) event.preventDefault()
          onInteractOutside?.(event)
        }}
        onCloseAutoFocus={giveBack}
        {...props}
      >
        <FocusBefore element={before} />
        <BackCloses />
        <Ground value="card">{children}</Ground>
        <Primitive.Close asChild>
          <Button variant="ghost" size="icon" aria-label="Close" className="absolute top-2 right-2">
            <X />
          </Button>
        </Primitive.Close>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

/** Holds `DialogHeader`, `DialogBody` and `DialogFooter`; only the body scrolls. */
export function DialogContent({ className, ...props }: ContentProps) {
  return (
    <DialogWindow
      className={cn(
        'top-[calc(50%+var(--messages)/2)] left-1/2 max-h-[calc(100dvh-1rem-var(--messages))] w-[calc(100%-1rem)] max-w-lg centred rounded-lg',
        'data-[state=closed]:animate-zoom-out data-[state=open]:animate-zoom-in',
        className,
      )}
      {...props}
    />
  )
}

export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('grid grid-cols-1 gap-1 py-4 pr-14 pl-4 sm:pl-6', className)} {...props} />
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cn('font-semibold text-lg leading-6', className)} {...props} />
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      className={cn('text-pretty text-control text-muted-foreground', className)}
      {...props}
    />
  )
}

export function DialogBody({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      className={cn(
        // Where it is a grid, a long line wraps or is cut inside its column and doesn't push the rest out, and a long table is
        // scrolled to with all the rest: its row would give way until nothing is left of it.
        'min-h-0 flex-1 auto-rows-max grid-cols-1 overflow-y-auto overscroll-contain px-4 pt-1 pb-4 sm:px-6',
        className,
      )}
      {...props}
    />
  )
}

export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      className={cn(
        'flex flex-col-reverse gap-2 border-t px-4 py-3 sm:flex-row sm:justify-end sm:px-6',
        className,
      )}
      {...props}
    />
  )
}
