import { type ComponentType, Suspense } from 'react'
import { onDemand } from '@/shared/onDemand'

/** How far below the window a section gets its script, in parts of the window's height. */
const NEAR = '100%'

/** Its words stand in the page from the beginning: only what it does has to wait. */
function whenNear(name: string): Promise<void> {
  const section = globalThis.document?.querySelector(`[data-later="${name}"]`)
  if (!section) return Promise.resolve()
  return new Promise((near) => {
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return
        observer.disconnect()
        near()
      },
      { rootMargin: NEAR },
    )
    observer.observe(section)
  })
}

/** A section below the first screen. The build puts it in the section's place (`scripts/visitorPages.ts`). */
export function later<Props extends object>(
  name: string,
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  const Section = onDemand<Props>(async () => {
    await whenNear(name)
    return { default: await load() }
  })
  return (props: Props) => (
    <div data-later={name}>
      <Suspense>
        <Section {...props} />
      </Suspense>
    </div>
  )
}
