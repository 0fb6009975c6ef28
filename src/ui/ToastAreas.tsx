import { CircleAlert, CircleCheck, Info, LoaderCircle, TriangleAlert, X } from 'lucide-react'
import { Toaster, type ToasterProps } from 'sonner'
import { buttonVariants } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { TOAST_AREA, TOAST_DURATION } from '@/ui/toast'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'

const LOOK: ToasterProps = {
  duration: TOAST_DURATION,
  offset: 16,
  mobileOffset: 12,
  icons: {
    success: <CircleCheck className="size-4.5 text-success" />,
    error: <CircleAlert className="size-4.5 text-destructive" />,
    warning: <TriangleAlert className="size-4.5 text-warning" />,
    info: <Info className="size-4.5 text-info" />,
    loading: (
      <LoaderCircle className="size-4.5 animate-spin text-muted-foreground motion-reduce:animate-none" />
    ),
    close: <X className="size-3.5" />,
  },
  toastOptions: {
    unstyled: true,
    closeButtonAriaLabel: 'Close this message',
    classNames: {
      toast: cn(
        'flex w-(--width) items-start gap-2.5 rounded-md border bg-popover p-3 text-popover-foreground text-sm shadow-lg',
        'max-sm:w-full',
      ),
      icon: 'mt-px flex shrink-0 empty:hidden',
      content: 'min-w-0 grow',
      title: 'font-medium leading-5',
      description: 'mt-0.5 text-muted-foreground leading-5',
      actionButton: cn(buttonVariants({ size: 'sm', variant: 'outline' }), 'shrink-0'),
      cancelButton: cn(buttonVariants({ size: 'sm', variant: 'ghost' }), 'shrink-0'),
      closeButton:
        'focus-ring order-last flex size-6 shrink-0 items-center justify-center rounded-sm text-muted-foreground hover:bg-muted hover:text-foreground',
    },
  },
}

/** Where `toast` speaks: clear of the notifier's corner, and of the buttons at the foot of a till. */
export function ToastArea() {
  const phone = useMediaQuery(PHONE)
  return (
    <Toaster
      {...LOOK}
      id={TOAST_AREA}
      position={phone ? 'bottom-center' : 'top-center'}
      hotkey={['altKey', 'KeyM']}
      containerAriaLabel="Messages"
    />
  )
}

/** Where `notify` speaks. */
export function NotifierArea() {
  return <Toaster {...LOOK} position="top-right" />
}
