import { useEffect } from 'react'

/** Less is no more than rounding. */
const EXACT_PX = 2
const INTENTS = ['wheel', 'pointerdown', 'keydown'] as const

/**
 * A link to a section glides there past others, which may grow meanwhile: prices come when they are nearly in view. The
 * browser then stops where the section was. This goes on to where it is, unless the visitor has begun to scroll by himself.
 */
export function useExactJumps(): void {
  useEffect(() => {
    let goal: Element | null = null
    const aim = () => {
      goal = document.getElementById(location.hash.slice(1))
    }
    const letGo = () => {
      goal = null
    }
    const goOn = () => {
      if (!goal) return
      const margin = Number.parseFloat(getComputedStyle(goal).scrollMarginTop)
      if (Math.abs(goal.getBoundingClientRect().top - margin) <= EXACT_PX) return letGo()
      // Where the page ends before that, nothing moves, and nothing calls this again.
      goal.scrollIntoView()
    }
    aim()
    window.addEventListener('hashchange', aim)
    document.addEventListener('scrollend', goOn)
    for (const intent of INTENTS) window.addEventListener(intent, letGo, { passive: true })
    return () => {
      window.removeEventListener('hashchange', aim)
      document.removeEventListener('scrollend', goOn)
      for (const intent of INTENTS) window.removeEventListener(intent, letGo)
    }
  }, [])
}
