import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

interface GateFrameProps {
  icon: LucideIcon
  title: string
  text: ReactNode
  children: ReactNode
}

/** A screen in place of the till that says why nothing can be sold, and leads on. */
export function GateFrame({ icon: Icon, title, text, children }: GateFrameProps) {
  return (
    <main className="grid min-h-dvh place-items-center p-6">
      <div className="grid w-full max-w-lg justify-items-center gap-4 text-center">
        <span className="grid size-16 place-items-center rounded-full bg-muted">
          <Icon aria-hidden className="size-8 text-muted-foreground" />
        </span>
        <h1 className="font-semibold text-2xl">{title}</h1>
        <div className="grid gap-2 text-balance text-muted-foreground">{text}</div>
        <div className="mt-2 grid w-full max-w-sm gap-3">{children}</div>
      </div>
    </main>
  )
}
