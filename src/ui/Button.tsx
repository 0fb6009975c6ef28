import { cva, type VariantProps } from 'class-variance-authority'
import { Slot } from 'radix-ui'
import type { ComponentProps, MouseEvent, PointerEvent } from 'react'
import { cn } from '@/ui/cn'
import { claimTouch, isInstantTouch, swallowClick } from '@/ui/touch/fastTap'

const BUTTON_CLICK_MS = 350

const TILL_WAITS = 'till:disabled:bg-key till:disabled:text-muted-foreground till:disabled:opacity-100'

export const buttonVariants = cva(
  [
    'pressable focus-ring inline-flex shrink-0 items-center justify-center gap-2 whitespace-nowrap rounded-md',
    'text-control font-medium disabled:pointer-events-none disabled:opacity-50',
    '[&_svg]:pointer-events-none [&_svg]:size-4 [&_svg]:shrink-0',
  ],
  {
    variants: {
      variant: {
        // Coloured as soon as it can be done.
        default: `bg-primary text-primary-foreground hover:brightness-105 ${TILL_WAITS}`,
        destructive: `bg-destructive text-destructive-foreground hover:brightness-105 ${TILL_WAITS}`,
        outline: [
          'border border-input bg-card text-card-foreground hover:bg-muted',
          'till:border-transparent till:bg-key till:hover:bg-key-hover',
          'till:aria-pressed:bg-foreground till:aria-pressed:text-background',
        ],
        secondary: 'bg-secondary text-secondary-foreground hover:brightness-97',
        ghost: 'hover:bg-muted',
        link: 'text-primary underline-offset-4 hover:underline',
      },
      size: {
        default: 'h-control px-3.5',
        sm: 'h-control-sm px-3',
        lg: 'h-control-lg px-8',
        icon: 'size-control',
      },
    },
    defaultVariants: { variant: 'default', size: 'default' },
  },
)

export interface ButtonProps extends ComponentProps<'button'>, VariantProps<typeof buttonVariants> {
  /** Renders the single child element in place of a native button. */
  asChild?: boolean
  /** Acts when the finger lands. Off: on the click, as in lists that are scrolled by finger. */
  instantTouch?: boolean
}

export function Button({
  className,
  variant,
  size,
  asChild = false,
  instantTouch = true,
  type,
  onPointerDown,
  onClick,
  ...props
}: ButtonProps) {
  const look = cn(buttonVariants({ variant, size }), className)
  if (asChild) {
    return <Slot.Root className={look} onPointerDown={onPointerDown} onClick={onClick} {...props} />
  }

  function handlePointerDown(event: PointerEvent<HTMLButtonElement>) {
    onPointerDown?.(event)
    const button = event.currentTarget
    if (!instantTouch || button.disabled || !isInstantTouch(event) || !claimTouch(event)) return
    if (button.type === 'submit') button.form?.requestSubmit(button)
    if (button.type === 'reset') button.form?.reset()
    onClick?.(event)
    event.preventDefault()
  }

  function handleClick(event: MouseEvent<HTMLButtonElement>) {
    if (!swallowClick(event, BUTTON_CLICK_MS)) onClick?.(event)
  }

  return (
    <button
      // A button without a type would submit by mouse and not by touch.
      type={type ?? 'button'}
      className={look}
      onPointerDown={handlePointerDown}
      onClick={handleClick}
      {...props}
    />
  )
}
Button.displayName = 'Button'
