import { Tooltip as Primitive } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'

export interface TooltipProps extends Omit<ComponentProps<typeof Primitive.Content>, 'content'> {
  content: ReactNode
  /** The one element that the tooltip explains. It must be focusable, or keyboards never see the text. */
  children: ReactNode
  delayDuration?: number
}

/** Each brings what it needs, so that pages without one don't load it: a till's first page must be small. */
export function Tooltip({ content, children, delayDuration = 400, className, ...props }: TooltipProps) {
  return (
    <Primitive.Provider delayDuration={delayDuration}>
      <Primitive.Root>
        <Primitive.Trigger asChild>{children}</Primitive.Trigger>
        <Primitive.Portal>
          <Primitive.Content
            sideOffset={6}
            collisionPadding={8}
            className={cn(
              'z-50 max-w-72 animate-fade-in text-balance rounded-sm bg-foreground px-2.5 py-1.5 text-background text-xs',
              className,
            )}
            {...props}
          >
            {content}
          </Primitive.Content>
        </Primitive.Portal>
      </Primitive.Root>
    </Primitive.Provider>
  )
}
