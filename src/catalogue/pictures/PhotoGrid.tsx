import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Skeleton } from '@/ui/page/Skeleton'
import type { PhotoProduct } from './productPhotos'

/** Some screens full. More come as they are scrolled to. */
const AT_ONCE = 60
const GROW_AHEAD = '100%'
const GRID = 'grid grid-cols-2 gap-x-4 gap-y-6 sm:grid-cols-[repeat(auto-fill,minmax(11rem,1fr))]'

interface PhotoGridProps {
  /** Undefined while they are read. */
  products: readonly PhotoProduct[] | undefined
  children: (product: PhotoProduct) => ReactNode
}

export function PhotoGrid({ products, children }: PhotoGridProps) {
  const [wanted, setWanted] = useState(AT_ONCE)
  const end = useRef<HTMLDivElement>(null)
  const hasMore = products && wanted < products.length
  // The end may still be in view after the list has grown: a new observer says so.
  useEffect(() => {
    if (!end.current || !hasMore) return
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setWanted(wanted + AT_ONCE),
      { rootMargin: GROW_AHEAD },
    )
    observer.observe(end.current)
    return () => observer.disconnect()
  }, [hasMore, wanted])

  if (!products) {
    return (
      <div role="status" className={GRID}>
        <span className="sr-only">Loading products...</span>
        {['first', 'second', 'third', 'fourth', 'fifth', 'sixth'].map((place) => (
          <Skeleton key={place} className="aspect-square" />
        ))}
      </div>
    )
  }
  return (
    <div>
      <ul className={GRID}>{products.slice(0, wanted).map(children)}</ul>
      <div ref={end} className="h-px" />
    </div>
  )
}
