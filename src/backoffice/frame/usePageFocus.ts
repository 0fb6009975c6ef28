import { type RefObject, useEffect, useRef } from 'react'
import { useSearchParams } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { isFocusLost, watchLostFocus } from '@/ui/touch/keptFocus'

/** Kept beyond the frame, which is another one in a branch than in head office. */
let lastPage: string | undefined

/**
 * Whoever works by keyboard or by ear goes on where the page begins: after opening it, and when what they pressed is
 * gone, such as the button of a terminal that they deleted.
 */
export function usePageFocus(): { main: RefObject<HTMLElement | null>; focusPage: () => void } {
  const main = useRef<HTMLElement>(null)
  const tab = useSearchParams()[0].get('tab')
  const { tenantId, branchId } = usePortalContext().context
  const page = [tenantId, branchId, tab].join()

  function focusPage(): boolean {
    const heading = main.current?.querySelector('h1')
    heading?.focus({ preventScroll: true })
    return Boolean(heading)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: another page is the reason to move
  useEffect(() => {
    const isFirst = lastPage === undefined
    const isSame = lastPage === page
    lastPage = page
    if (isFirst || isSame || focusPage()) return
    const from = document.activeElement
    const arrival = new MutationObserver(() => {
      const hasMovedOn = !isFocusLost() && document.activeElement !== from
      if (hasMovedOn || focusPage()) arrival.disconnect()
    })
    arrival.observe(main.current!, { childList: true, subtree: true })
    return () => arrival.disconnect()
  }, [page])

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about the page's element, which stays
  useEffect(() => watchLostFocus(main.current!, focusPage), [])

  return { main, focusPage }
}
