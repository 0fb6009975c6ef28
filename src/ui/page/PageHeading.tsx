import { type ComponentProps, useEffect, useRef } from 'react'
import { cn } from '@/ui/cn'

/** As index.html begins its title. */
const PRODUCT = globalThis.document?.title.split(' - ')[0]

/**
 * The one heading of a page. The browser's tab, its history and bookmarks are named after it, and who opens the page is
 * taken to it.
 */
export function PageHeading({ className, ...props }: ComponentProps<'h1'>) {
  const heading = useRef<HTMLHeadingElement>(null)

  useEffect(() => {
    const before = document.title
    const name = heading.current?.textContent ?? ''
    document.title = !PRODUCT || name.includes(PRODUCT) ? name : `${name} - ${PRODUCT}`
    return () => {
      document.title = before
    }
  })

  return <h1 ref={heading} tabIndex={-1} className={cn('outline-none', className)} {...props} />
}
