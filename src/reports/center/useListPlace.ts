import { useLayoutEffect, useRef } from 'react'

/** A report opens at its top, and the list comes back where it was left. */
export function useListPlace(openReport: string | undefined) {
  const place = useRef(0)
  useLayoutEffect(() => {
    const page = document.documentElement
    page.scrollTop = openReport ? 0 : place.current
    if (openReport) return
    const note = () => {
      place.current = page.scrollTop
    }
    window.addEventListener('scroll', note, { passive: true })
    return () => window.removeEventListener('scroll', note)
  }, [openReport])
}
