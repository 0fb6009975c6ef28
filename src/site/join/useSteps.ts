import { useEffect, useState } from 'react'

export type Step = 'intro' | 'phone' | 'code' | 'details' | 'done'

/**
 * A phone's Back leads to the step before, not out of the page. The code is entered and the form sent once, so neither has
 * a place of its own in the history.
 */
export function useSteps() {
  const [step, setStep] = useState<Step>('intro')

  useEffect(() => {
    const follow = ({ state }: PopStateEvent) => {
      setStep((now) => (now === 'done' ? now : (state?.joinStep ?? 'intro')))
    }
    window.addEventListener('popstate', follow)
    return () => window.removeEventListener('popstate', follow)
  }, [])

  function goTo(next: Step) {
    // The application's own router keeps its notes there too.
    const state = { ...window.history.state, joinStep: next }
    if (next === 'phone' || next === 'code') window.history.pushState(state, '')
    else window.history.replaceState(state, '')
    setStep(next)
  }

  return { step, goTo, goBack: () => window.history.back() }
}
