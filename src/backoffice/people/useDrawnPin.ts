import { useRef } from 'react'
import { generateStaffPin, giveDrawnPin } from './staffPins'

/**
 * For a form whose PIN may have been drawn or typed: a drawn one that is taken is drawn again, and the form shows the one
 * that was given. One that somebody has typed is his choice, and its refusal is shown.
 */
export function useDrawnPin(show: (pin: string) => void) {
  const drawn = useRef('')

  function draw() {
    drawn.current = generateStaffPin()
    show(drawn.current)
  }

  function give(pin: string, save: (pin: string) => Promise<unknown>): Promise<string> {
    if (!pin || pin !== drawn.current) return save(pin).then(() => pin)
    return giveDrawnPin((next) => {
      // Without an answer the next press has to ask for the same person with the same PIN.
      if (next !== drawn.current) {
        drawn.current = next
        show(next)
      }
      return save(next)
    }, pin)
  }

  return { draw, give }
}
