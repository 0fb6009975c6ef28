import { Tabs as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

export function Tabs({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      className={cn(
        // A list that takes the height left needs one that ends: it would read itself to its last row.
        'flex flex-col gap-3 has-[[data-fills-page]]:min-h-0 has-[[data-fills-page]]:grow',
        className,
      )}
      {...props}
    />
  )
}

export function TabsList({ className, ...props }: ComponentProps<typeof Primitive.List>) {
  return (
    <Primitive.List
      className={cn('flex max-w-full flex-wrap gap-1 self-start rounded-lg bg-muted p-1', className)}
      {...props}
    />
  )
}

export function TabsTrigger({ className, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      className={cn(
        'focus-ring inline-flex h-[calc(var(--control)-0.5rem)] touch-manipulation select-none items-center justify-center gap-2',
        'whitespace-nowrap rounded-md px-3 font-medium text-control text-muted-foreground hover:text-foreground',
        'data-[state=active]:bg-card data-[state=active]:text-card-foreground data-[state=active]:shadow-card',
        'dark:data-[state=active]:bg-secondary dark:data-[state=active]:text-secondary-foreground',
        'disabled:pointer-events-none disabled:opacity-50 [&_svg]:size-4 [&_svg]:shrink-0 till:h-control',
        className,
      )}
      // Many pages draw the open section alone, and it would name nothing.
      aria-controls={undefined}
      {...props}
    />
  )
}

export function TabsContent({ className, ...props }: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Content
      className={cn(
        'focus-ring rounded-md has-[[data-fills-page]]:flex has-[[data-fills-page]]:min-h-0',
        'has-[[data-fills-page]]:grow has-[[data-fills-page]]:flex-col',
        className,
      )}
      {...props}
    />
  )
}
