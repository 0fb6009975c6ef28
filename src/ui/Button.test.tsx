import { act, createEvent, fireEvent, render, screen } from '@testing-library/react'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { Button } from '@/ui/Button'
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from '@/ui/layers/Dialog'
import { fastTapHandlers, installFastTapLock } from '@/ui/touch/fastTap'

let route = '/pos'
installFastTapLock(() => route)

let pointer = 10

// One clock for all tests: the lock remembers its last release, and time only goes forward.
beforeAll(() => {
  vi.useFakeTimers()
})

afterAll(() => {
  vi.useRealTimers()
})

beforeEach(() => {
  // Lets go of fingers that the test before left on the screen.
  fireEvent.blur(window)
  pass(1000)
})

afterEach(() => {
  route = '/pos'
})

function pass(ms: number) {
  act(() => vi.advanceTimersByTime(ms))
}

function down(element: Element, pointerId = ++pointer, pointerType = 'touch') {
  fireEvent.pointerDown(element, { pointerId, pointerType, cancelable: true })
  return pointerId
}

function up(element: Element, pointerId: number) {
  fireEvent.pointerUp(element, { pointerId, pointerType: 'touch' })
}

/** What a browser sends for one tap; the click carries the pointer that made it. */
function tap(element: Element, heldMs = 60) {
  const pointerId = down(element)
  pass(heldMs)
  up(element, pointerId)
  click(element, pointerId)
}

function click(element: Element, pointerId = -1) {
  fireEvent(
    element,
    Object.assign(new MouseEvent('click', { bubbles: true, cancelable: true }), { pointerId }),
  )
}

function twoButtons() {
  const pay = vi.fn()
  const clear = vi.fn()
  render(
    <>
      <Button onClick={pay}>Pay</Button>
      <Button onClick={clear}>Clear</Button>
    </>,
  )
  return { pay, clear, payButton: screen.getByText('Pay'), clearButton: screen.getByText('Clear') }
}

describe('a touch on a Button', () => {
  it('counts although the till was busy and sees two touches at once', () => {
    const { clear, payButton, clearButton } = twoButtons()
    const touch = { pointerId: ++pointer, pointerType: 'touch', cancelable: true }
    const waiting = [createEvent.pointerDown(payButton, touch), createEvent.pointerUp(payButton, touch)]
    pass(120)
    const next = createEvent.pointerDown(clearButton, { ...touch, pointerId: ++pointer })
    for (const event of waiting) fireEvent(payButton, event)
    fireEvent(clearButton, next)
    expect(clear).toHaveBeenCalledTimes(1)
  })

  it('acts once, when the finger lands, however long it rests', () => {
    const { pay, payButton } = twoButtons()
    const pointerId = down(payButton)
    expect(pay).toHaveBeenCalledTimes(1)
    expect(pay.mock.calls[0]![0].type).toBe('pointerdown')
    up(payButton, pointerId)
    click(payButton, pointerId)
    expect(pay).toHaveBeenCalledTimes(1)

    pass(1000)
    tap(payButton, 450)
    expect(pay).toHaveBeenCalledTimes(2)
  })

  it('loses against a finger that is still down, and its click is swallowed', () => {
    const { pay, clear, payButton, clearButton } = twoButtons()
    const first = down(payButton)
    const second = down(clearButton)
    click(clearButton, second)
    up(payButton, first)
    click(payButton, first)
    expect(pay).toHaveBeenCalledTimes(1)
    expect(clear).not.toHaveBeenCalled()
  })

  it('drops the stray click that lands on what appears under the finger', () => {
    const { clear, payButton, clearButton } = twoButtons()
    const pointerId = down(payButton)
    up(payButton, pointerId)
    click(clearButton, pointerId)
    expect(clear).not.toHaveBeenCalled()
    pass(400)
    click(clearButton)
    expect(clear).toHaveBeenCalledTimes(1)
  })

  it('is free for the next button when it has brought a keypad up under the finger', () => {
    const { clear, payButton, clearButton } = twoButtons()
    render(<div data-rollover>7</div>)
    const pointerId = down(payButton)
    up(screen.getByText('7'), pointerId)
    pass(100)
    down(clearButton)
    expect(clear).toHaveBeenCalledTimes(1)
  })

  it('is refused right after the last release, and then counts as an ordinary click', () => {
    const { pay, clear, payButton, clearButton } = twoButtons()
    tap(payButton)
    pass(40)
    const hasty = down(clearButton)
    expect(clear).not.toHaveBeenCalled()
    up(clearButton, hasty)
    click(clearButton, hasty)
    expect(clear).toHaveBeenCalledTimes(1)
    expect(pay).toHaveBeenCalledTimes(1)
  })

  it('is not blocked by a field that loses focus or by a disabled button', () => {
    const act = vi.fn()
    render(
      <>
        <input aria-label="Price" />
        <Button disabled>Off</Button>
        <Button onClick={act}>On</Button>
      </>,
    )
    down(screen.getByText('Off'))
    fireEvent.blur(screen.getByLabelText('Price'))
    down(screen.getByText('On'))
    expect(act).toHaveBeenCalledTimes(1)
  })

  it('opens the dialog that it triggers, and its click leaves that open', () => {
    render(
      <Dialog>
        <DialogTrigger asChild>
          <Button>Edit</Button>
        </DialogTrigger>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Flat white</DialogTitle>
        </DialogContent>
      </Dialog>,
    )
    tap(screen.getByText('Edit'))
    pass(500)
    expect(screen.getByRole('dialog')).toBeVisible()
  })

  it.each([
    ['with instantTouch off', { instantTouch: false }, '/pos'],
    ['on the customer display', {}, '/customer-display'],
    ['on one of several customer displays', {}, '/customer-display/2'],
  ])('waits for the click %s', (_, props, where) => {
    route = where
    const onClick = vi.fn()
    render(
      <Button onClick={onClick} {...props}>
        Go
      </Button>,
    )
    const pointerId = down(screen.getByText('Go'))
    expect(onClick).not.toHaveBeenCalled()
    up(screen.getByText('Go'), pointerId)
    click(screen.getByText('Go'), pointerId)
    expect(onClick).toHaveBeenCalledTimes(1)
  })

  it('submits its form once, as the submitter, and only when it is a submit button', () => {
    const onSubmit = vi.fn((event) => event.preventDefault())
    render(
      <form onSubmit={onSubmit}>
        <Button>Other</Button>
        <Button type="submit" name="action" value="save">
          Save
        </Button>
      </form>,
    )
    click(screen.getByText('Other'))
    tap(screen.getByText('Other'))
    expect(onSubmit).not.toHaveBeenCalled()
    pass(1000)
    tap(screen.getByText('Save'))
    expect(onSubmit).toHaveBeenCalledTimes(1)
    expect(onSubmit.mock.calls[0]![0].nativeEvent.submitter).toBe(screen.getByText('Save'))
  })
})

describe('two fingers that overlap', () => {
  /** Browsers click for neither of them. */
  function overlap(first: Element, second: Element) {
    const inFront = { element: null as Element | null }
    document.elementFromPoint = (x) => inFront.element ?? (x === 1 ? first : second)
    const touch = { pointerType: 'touch', cancelable: true }
    const one = { ...touch, pointerId: ++pointer, isPrimary: true, clientX: 1 }
    const other = { ...touch, pointerId: ++pointer, isPrimary: false, clientX: 2 }
    return {
      inFront,
      land() {
        fireEvent.pointerDown(first, one)
        fireEvent.pointerDown(second, other)
      },
      swipe() {
        fireEvent.pointerMove(second, { ...other, clientX: 90 })
      },
      lift() {
        fireEvent.pointerUp(first, one)
        fireEvent.pointerUp(second, other)
      },
    }
  }
  function twoTiles() {
    const pressed: string[] = []
    render(
      <div data-rollover>
        <Button instantTouch={false} onClick={() => pressed.push('Beer')}>
          Beer
        </Button>
        <Button onClick={() => pressed.push('Wine')}>Wine</Button>
      </div>,
    )
    return { pressed, beer: screen.getByText('Beer'), wine: screen.getByText('Wine') }
  }

  it('press both, in their order, whether they act on the touch or on the click', () => {
    const { pressed, beer, wine } = twoTiles()
    for (const [first, second] of [
      [beer, wine],
      [wine, beer],
    ] as const) {
      const { land, lift } = overlap(first, second)
      land()
      lift()
      pass(1000)
    }
    expect(pressed).toEqual(['Beer', 'Wine', 'Wine', 'Beer'])
  })

  it('press nothing that one of them swipes, or that the other has covered with a question', () => {
    const { pressed, beer } = twoTiles()
    const swiping = overlap(document.body, beer)
    swiping.land()
    swiping.swipe()
    swiping.lift()
    const covered = overlap(document.body, beer)
    covered.land()
    covered.inFront.element = document.body
    covered.lift()
    expect(pressed).toEqual([])
  })
})

it('acts on the click of a mouse, once', () => {
  const { pay, payButton } = twoButtons()
  down(payButton, 1, 'mouse')
  expect(pay).not.toHaveBeenCalled()
  click(payButton, 1)
  expect(pay).toHaveBeenCalledTimes(1)
})

it('makes a plain tile act on the touch, and on a click that is no part of it', () => {
  const add = vi.fn()
  render(<div {...fastTapHandlers(add)}>Flat white</div>)
  const tile = screen.getByText('Flat white')
  tap(tile)
  expect(add).toHaveBeenCalledTimes(1)
  pass(1000)
  const pointerId = down(tile)
  up(tile, pointerId)
  pass(401)
  click(tile)
  expect(add).toHaveBeenCalledTimes(3)
})
