import { Eye } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

const TONES = {
  asking: 'bg-warning text-warning-foreground',
  watched: 'bg-destructive text-destructive-foreground',
}

interface SupportBannerProps {
  tone: keyof typeof TONES
  text: ReactNode
  children: ReactNode
}

/** Stands above everything, dialogs too: whoever is being watched must see it. */
export function SupportBanner({ tone, text, children }: SupportBannerProps) {
  return (
    <section
      // No agent may press its buttons.
      data-remote-block
      aria-label="Remote support"
      // An open dialog would take a touch outside it for a wish to close.
      onPointerDown={(event) => event.stopPropagation()}
      className={cn(
        'pointer-events-auto flex max-w-full flex-wrap items-center justify-center gap-x-4 gap-y-1 rounded-md py-1 pr-1 pl-4 shadow-popup',
        TONES[tone],
      )}
    >
      <p className="flex items-center gap-2 font-medium">
        {tone === 'watched' && (
          <span aria-hidden className="size-2.5 shrink-0 rounded-full bg-current motion-safe:animate-pulse" />
        )}
        <Eye aria-hidden className="size-5 shrink-0" />
        <span>{text}</span>
      </p>
      <div className="flex gap-2">{children}</div>
    </section>
  )
}
