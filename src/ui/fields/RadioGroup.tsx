import { RadioGroup as Primitive } from 'radix-ui'
import { type ComponentProps, type ReactNode, useId } from 'react'
import { cn } from '@/ui/cn'
import { Label } from '@/ui/fields/Label'

export function RadioGroup({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root className={cn('grid gap-2.5', className)} {...props} />
}

/** One choice with its text, and a second muted line where the text alone doesn't say enough. */
export function RadioItem({
  children,
  hint,
  className,
  ...props
}: Omit<ComponentProps<typeof Primitive.Item>, 'children'> & { children: ReactNode; hint?: ReactNode }) {
  const hintId = useId()
  return (
    <Label className={cn('items-start till:py-2.5', className)}>
      <Primitive.Item
        className="touch-area focus-ring mt-px grid size-4.5 shrink-0 place-items-center rounded-full border border-mark bg-card disabled:opacity-50 data-[state=checked]:border-transparent data-[state=checked]:bg-primary till:size-6"
        aria-describedby={hint ? hintId : undefined}
        {...props}
      >
        <Primitive.Indicator className="size-2 rounded-full bg-primary-foreground till:size-2.5" />
      </Primitive.Item>
      <span className="grid till:pt-0.5">
        {children}
        {hint && (
          <span id={hintId} className="text-muted-foreground text-xs">
            {hint}
          </span>
        )}
      </span>
    </Label>
  )
}
