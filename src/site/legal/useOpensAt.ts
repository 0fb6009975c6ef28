import { useEffect, useEffectEvent } from 'react'
import { useLocation, useNavigationType } from 'react-router'

/** A new page begins at its top, or at what its address names. The way back leads to where one was reading. */
export function useOpensAt(): void {
  const { pathname, hash } = useLocation()
  const arrivedBy = useNavigationType()
  const arrive = useEffectEvent(() => {
    const named = hash && document.getElementById(hash.slice(1))
    if (named) named.scrollIntoView()
    else if (arrivedBy !== 'POP') window.scrollTo(0, 0)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another document may be drawn by the same component
  useEffect(() => arrive(), [pathname])
}
