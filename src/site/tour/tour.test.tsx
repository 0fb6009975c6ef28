/*
 * Tests the tour as a visitor uses it, through keys, buttons and the passing of time, and reads
 * the result from the screen. The clock is a fake one, so seconds of autoplay pass at once and the
 * timers fire at exact moments.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import GuidedProductTour from './GuidedProductTour'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/**
 * Timers that fire here change React state, and act has that rendered before the next check.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))
/**
 * Sent to the body, from where it bubbles up to the listener on the window.
 */
const key = (name: string, more = {}) => fireEvent.keyDown(document.body, { key: name, ...more })
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const step = () => screen.getByText(/^Step/).textContent

it('moves by keys, marks and by itself, and begins anew each time', () => {
  const close = vi.fn()
  const { rerender } = render(<GuidedProductTour open onClose={close} />)
  key('ArrowLeft')
  expect(step()).toBe('Step 1 of 6')
  key('ArrowRight', { altKey: true })
  expect(step()).toBe('Step 1 of 6')
  key('ArrowRight')
  expect(step()).toBe('Step 2 of 6')

  press('Auto-play')
  // Four ticks lead from the second slide to the sixth. The arrow after them has nowhere to go.
  pass(4 * 6000)
  key('ArrowRight')
  expect(step()).toBe('Step 6 of 6')
  expect(screen.getByRole('link', { name: 'Start Your Free Trial' })).toHaveAttribute(
    'href',
    '/auth?mode=signup',
  )
  // The fifth tick ends autoplay, which gives the button its old name back. Pressing it starts
  // autoplay again, so the tour is closed while playing.
  pass(6000)
  press('Auto-play')

  key('Escape')
  expect(close).toHaveBeenCalled()
  rerender(<GuidedProductTour open={false} onClose={close} />)
  // Pressed while the tour is closed, this must not count towards the next opening.
  key('ArrowRight')
  rerender(<GuidedProductTour open onClose={close} />)
  expect(step()).toBe('Step 1 of 6')
  // Had autoplay outlived the closing, this would bring the second slide.
  pass(6000)
  expect(step()).toBe('Step 1 of 6')
})

it('mends the recipe before the visitor’s eyes, each time he comes to see it', () => {
  render(<GuidedProductTour open onClose={() => {}} />)
  press('4: Fix & Lock It Down')
  // Leaves the slide 100 ms before the lock. After the return another 700 ms pass: had the time
  // been counted on, 1400 ms would have locked the recipe already.
  pass(700)
  press('Back')
  press('Next')
  pass(700)
  expect(screen.getByText('Pending...')).toBeVisible()
  pass(100)
  expect(screen.getByText('✓ Locked')).toBeVisible()
  expect(screen.getByText('Queued...')).toBeVisible()
  // Makes 1800 ms since the return, the moment of the second change.
  pass(1000)
  expect(screen.getByText('✓ 26/26 Updated')).toBeVisible()
})
