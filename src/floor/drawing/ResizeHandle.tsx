import { cn } from '@/ui/cn'

/** A corner, or one side only. */
export type Grip = 'se' | 'e' | 's'

// Fingers get more of the room outside: inside, a small plant would have no place left to be dragged by.
const GRIPS: Readonly<Record<Grip, string>> = {
  se: '-right-1 -bottom-1 size-2.5 cursor-nwse-resize rounded-full after:-top-1 after:-left-1 after:-right-5 after:-bottom-5',
  e: '-right-1 top-1/2 h-4 w-1.5 -translate-y-1/2 cursor-ew-resize rounded-full after:-inset-y-1 after:-right-6 after:left-0',
  s: '-bottom-1 left-1/2 h-1.5 w-4 -translate-x-1/2 cursor-ns-resize rounded-full after:-inset-x-1 after:-bottom-6 after:top-0',
}

/** Changes the size of what it lies in. The canvas knows it by its name. */
export function ResizeHandle({ position }: { position: Grip }) {
  return (
    <span
      data-grip={position}
      className={cn(
        'absolute z-10 touch-none border border-primary-foreground bg-primary hover:scale-125 after:absolute',
        GRIPS[position],
      )}
    />
  )
}
