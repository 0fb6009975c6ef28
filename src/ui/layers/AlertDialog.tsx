import { AlertDialog as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { buttonVariants } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { BackCloses } from '@/ui/layers/BackCloses'
import { FocusBefore, useFocusBack } from '@/ui/layers/FocusBack'

export const AlertDialog = Primitive.Root
export const AlertDialogTrigger = Primitive.Trigger

export function AlertDialogContent({
  className,
  children,
  onCloseAutoFocus,
  onOpenAutoFocus,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const { before, giveBack } = useFocusBack(onCloseAutoFocus)
  return (
    <Primitive.Portal>
      <Primitive.Overlay className="fixed inset-0 z-50 bg-black/80 data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in" />
      <Primitive.Content
        className={cn(
          'fixed top-[calc(50%+var(--messages)/2)] left-1/2 z-50 grid max-h-[calc(100dvh-var(--messages))] w-full max-w-lg',
          'centred gap-4 overflow-y-auto',
          'border bg-card p-6 text-card-foreground shadow-popup outline-none sm:rounded-lg',
          'data-[state=closed]:animate-zoom-out data-[state=open]:animate-zoom-in',
          className,
        )}
        onOpenAutoFocus={(event) => {
          onOpenAutoFocus?.(event)
          const dialog = event.currentTarget as HTMLElement
          // Next, a cancelling button is focused. Where there is none, people would go on typing into the page below.
          queueMicrotask(() => dialog.contains(document.activeElement) || dialog.focus())
        }}
        onCloseAutoFocus={giveBack}
        {...props}
      >
        <FocusBefore element={before} />
        <BackCloses />
        {children}
      </Primitive.Content>
    </Primitive.Portal>
  )
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-2 text-center sm:text-left', className)} {...props} />
}
AlertDialogHeader.displayName = 'AlertDialogHeader'

export function AlertDialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div className={cn('flex flex-col-reverse sm:flex-row sm:justify-end sm:gap-2', className)} {...props} />
  )
}
AlertDialogFooter.displayName = 'AlertDialogFooter'

export function AlertDialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cn('font-semibold text-lg', className)} {...props} />
}

export function AlertDialogDescription({
  className,
  ...props
}: ComponentProps<typeof Primitive.Description>) {
  return <Primitive.Description className={cn('text-muted-foreground text-control', className)} {...props} />
}

export function AlertDialogAction({ className, ...props }: ComponentProps<typeof Primitive.Action>) {
  return <Primitive.Action className={cn(buttonVariants(), className)} {...props} />
}

export function AlertDialogCancel({ className, ...props }: ComponentProps<typeof Primitive.Cancel>) {
  return (
    <Primitive.Cancel
      className={cn(buttonVariants({ variant: 'outline' }), 'mt-2 sm:mt-0', className)}
      {...props}
    />
  )
}
