import { Label as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

/** Around a checkbox or switch it makes the whole line the target. */
export function Label({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      className={cn(
        'flex items-center gap-2 font-medium text-control has-[button]:font-normal has-disabled:opacity-60 till:has-[button]:min-h-control-sm',
        className,
      )}
      {...props}
    />
  )
}
