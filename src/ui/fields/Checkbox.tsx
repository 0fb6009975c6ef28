import { Check, Minus } from 'lucide-react'
import { Checkbox as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

const checkboxClasses = cn(
  'touch-area focus-ring group grid size-4 shrink-0 place-items-center rounded-[0.25rem] border border-mark bg-card till:size-6',
  'data-[state=checked]:border-transparent data-[state=indeterminate]:border-transparent',
  'data-[state=checked]:bg-foreground data-[state=indeterminate]:bg-foreground',
  'text-background aria-invalid:border-destructive disabled:cursor-not-allowed disabled:opacity-50',
)

export function Checkbox({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root className={cn(checkboxClasses, className)} {...props}>
      <Primitive.Indicator>
        <Check className="size-3 stroke-3 group-data-[state=indeterminate]:hidden till:size-4.5" />
        <Minus className="hidden size-3 stroke-3 group-data-[state=indeterminate]:block till:size-4.5" />
      </Primitive.Indicator>
    </Primitive.Root>
  )
}

/** What a checkbox looks like, where something around it takes the click and the key, and says whether it is ticked. */
export function CheckMark({ checked }: { checked: boolean }) {
  return (
    <span data-state={checked ? 'checked' : 'unchecked'} className={checkboxClasses}>
      {checked && <Check aria-hidden="true" className="size-3 stroke-3 till:size-4.5" />}
    </span>
  )
}
