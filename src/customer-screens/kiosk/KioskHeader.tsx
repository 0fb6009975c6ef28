/*
 * Draws the bar on top of a kiosk screen: the business's sign, a title with an optional second
 * line, and the buttons its caller passes as children. A long title is cut short and does not push
 * the buttons out.
 */
import type { ReactNode } from 'react'

export interface Business {
  name: string
  /**
   * Undefined or empty, it gives way to the first letter of the name.
   */
  logo: string | undefined
}

/** The business's own sign, or the first letter of its name. */
export function BusinessSign({ business, className }: { business: Business; className: string }) {
  return (
    <span
      className={`grid shrink-0 place-items-center overflow-hidden bg-white font-semibold text-black ${className}`}
    >
      {business.logo ? (
        <img src={business.logo} alt="" className="size-full object-contain" />
      ) : (
        business.name.slice(0, 1).toUpperCase()
      )}
    </span>
  )
}

interface KioskHeaderProps {
  business: Business
  title: string
  /**
   * Left out or empty, no second line is drawn.
   */
  text?: string
  children: ReactNode
}

/** The upper left corner is the staff's: nothing to touch lies there. */
export function KioskHeader({ business, title, text, children }: KioskHeaderProps) {
  return (
    <header className="flex h-20 shrink-0 items-center gap-4 border-b px-4 low:h-16">
      <BusinessSign business={business} className="size-12 rounded-lg border text-2xl" />
      <div className="min-w-0 flex-1">
        <h1 className="truncate font-semibold text-xl leading-6">{title}</h1>
        {text && <p className="truncate text-muted-foreground">{text}</p>}
      </div>
      {children}
    </header>
  )
}
