import { fireEvent } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { ignoreSecondTaps } from '@/ui/touch/secondTap'

const stop = ignoreSecondTaps()
afterEach(stop)

it('takes two taps on one button for two, and a second tap on what the first has opened for none', () => {
  document.body.innerHTML = '<button>Beer</button><button>Without onion</button>'
  const [beer, onion] = document.querySelectorAll('button')
  const tapped: (string | null)[] = []
  document.body.onclick = ({ target }) => tapped.push((target as Element).textContent)
  let inFront = beer
  document.elementFromPoint = () => inFront!
  const tap = (button: Element, clientX = 100) => {
    fireEvent.pointerDown(button, { pointerId: 1, clientX, clientY: 100 })
    fireEvent(button, Object.assign(new MouseEvent('click', { bubbles: true }), { pointerId: 1 }))
  }
  tap(beer!)
  tap(beer!)
  inFront = onion
  tap(onion!)
  expect(tapped).toEqual(['Beer', 'Beer'])
  tap(onion!, 200)
  expect(tapped.at(-1)).toBe('Without onion')
  onion!.dataset.sameAgain = ''
  inFront = beer
  tap(beer!, 300)
  inFront = onion
  tap(onion!, 300)
  expect(tapped.slice(-2)).toEqual(['Beer', 'Without onion'])
})
