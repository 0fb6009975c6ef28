import { Switch as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

/** For what takes effect at once; what waits for "Save" is a checkbox. */
export function Switch({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      className={cn(
        'touch-area focus-ring inline-flex h-5 w-9 shrink-0 items-center rounded-full bg-mark p-0.5 till:h-7 till:w-13',
        'data-[state=checked]:bg-foreground disabled:cursor-not-allowed disabled:opacity-50 forced-colors:border',
        className,
      )}
      {...props}
    >
      <Primitive.Thumb className="block size-4 rounded-full bg-card shadow-sm transition-transform duration-100 data-[state=checked]:translate-x-4 data-[state=checked]:bg-background till:size-6 forced-colors:bg-[ButtonText]! forced-colors:data-[state=checked]:bg-[HighlightText]!" />
    </Primitive.Root>
  )
}
