import { useEffect } from 'react'

const EACH_MS = 60_000

/** By F11, or opened so: nobody leaves his desk like that by mistake. */
const FULL_SCREEN = '(display-mode: fullscreen)'

/**
 * Figures on a wall are looked at and never touched. While the page fills the whole screen, that counts as activity, and nobody is
 * signed out behind it.
 */
export function useWallScreen(): void {
  useEffect(() => {
    const timer = setInterval(() => {
      if (window.matchMedia?.(FULL_SCREEN).matches) window.dispatchEvent(new Event('mousemove'))
    }, EACH_MS)
    return () => clearInterval(timer)
  }, [])
}
