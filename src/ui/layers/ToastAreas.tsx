import { CircleAlert, CircleCheck, Info, LoaderCircle, TriangleAlert, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { toast as notifier, Toaster, type ToasterProps } from 'sonner'
import { buttonVariants } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { TOAST_AREA, TOAST_DURATION } from '@/ui/layers/toast'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'

const LOOK: ToasterProps = {
  duration: TOAST_DURATION,
  offset: 16,
  mobileOffset: { top: 4, right: 12, bottom: 'calc(var(--foot) + 12px)', left: 12 },
  // Side by side, or a confirmation would hide the failure before it.
  expand: true,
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
      toast:
        'grid w-(--width) grid-cols-[auto_1fr_auto] rounded-md border bg-popover p-3 text-popover-foreground font-sans text-sm shadow-popup max-sm:w-full till:grid-cols-[auto_1fr_auto_auto]',
      icon: 'relative mt-px mr-2.5 size-4.5 empty:hidden',
      content: 'col-start-2 min-w-0',
      title: 'font-medium leading-5',
      description: 'mt-0.5 text-muted-foreground leading-5',
      actionButton: cn(
        buttonVariants({ size: 'sm', variant: 'outline' }),
        'col-start-2 mt-2 justify-self-start till:col-start-3 till:row-start-1 till:mt-0 till:ml-2 till:h-9',
      ),
      cancelButton: cn(
        buttonVariants({ size: 'sm', variant: 'ghost' }),
        'col-start-2 mt-1 justify-self-start',
      ),
      closeButton:
        'touch-area focus-ring col-start-3 row-start-1 ml-2 flex size-6 items-center justify-center rounded-sm text-muted-foreground hover:bg-muted hover:text-foreground till:col-start-4',
    },
  },
}

const FRESH_EVERY_MS = 5_000

/**
 * Each area also takes the other's messages, shows none of them and never lets them go: a till would keep one for every
 * sale, and go through them all at the next. So an area begins anew while nothing is said.
 */
function useFreshArea(): number {
  const [start, begin] = useState(0)
  useEffect(() => {
    let cleared = notifier.getHistory()
    const clear = () => {
      const said = notifier.getHistory()
      if (said === cleared || notifier.getToasts().length > 0) return
      cleared = said
      begin((before) => before + 1)
    }
    const timer = setInterval(clear, FRESH_EVERY_MS)
    return () => clearInterval(timer)
  }, [])
  return start
}

/** Where `toast` speaks: clear of the notifier's corner, and of the buttons at the foot of a till. */
export function ToastArea() {
  const phone = useMediaQuery(PHONE)
  return (
    <Toaster
      key={useFreshArea()}
      {...LOOK}
      id={TOAST_AREA}
      position={phone ? 'bottom-center' : 'top-center'}
      hotkey={['altKey', 'KeyM']}
      containerAriaLabel="Messages"
    />
  )
}

/** Where `notify` speaks. The style sheet moves it into the page's header. */
export function NotifierArea() {
  return <Toaster key={useFreshArea()} {...LOOK} position="top-right" />
}
