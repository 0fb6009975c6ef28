/*
 * Drives printHtmlInHiddenFrame with fake timers and counts calls of the frame's print function.
 * The cases cover how long the frame stays, how long pictures hold printing up, and how typing
 * delays it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { printHtmlInHiddenFrame } from './printPage'

const opened = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
// The counter and the document are shared by the tests, so a leftover call or frame would spoil
// the next one.
afterEach(() => {
  vi.useRealTimers()
  opened.mockReset()
  document.body.replaceChildren()
})

function print(html: string): HTMLIFrameElement {
  printHtmlInHiddenFrame(html)
  const frame = document.querySelector('iframe')!
  Object.assign(frame.contentWindow!, { print: opened, focus: () => {} })
  return frame
}

it('opens the dialog once, and keeps its page for whoever is long in choosing a printer', async () => {
  const frame = print('<p>Slip</p>')
  await vi.advanceTimersByTimeAsync(600_000)
  expect(opened).toHaveBeenCalledTimes(1)
  expect(frame.isConnected).toBe(true)
  printHtmlInHiddenFrame('<p>Next</p>')
  await vi.advanceTimersByTimeAsync(200)
  expect(frame.isConnected).toBe(false)
  expect(document.querySelectorAll('iframe')).toHaveLength(1)
})

it('waits for a picture, but not for one that never comes', async () => {
  const frame = print('<img>')
  await vi.advanceTimersByTimeAsync(1000)
  expect(opened).not.toHaveBeenCalled()
  // A picture that fails counts as settled, so printing goes on without it.
  frame.contentDocument!.images[0]!.dispatchEvent(new Event('error'))
  await vi.advanceTimersByTimeAsync(300)
  expect(opened).toHaveBeenCalledTimes(1)

  // The helper takes the first frame in the document, so the old one must go first.
  frame.remove()
  print('<img>')
  await vi.advanceTimersByTimeAsync(5300)
  expect(opened).toHaveBeenCalledTimes(2)
})

it('prints between the keys of a scanner and of a cashier, and not only when all typing ends', async () => {
  const type = async (keys: number) => {
    for (let key = 0; key < keys; key++) {
      window.dispatchEvent(new KeyboardEvent('keydown', { key: '6' }))
      await vi.advanceTimersByTimeAsync(100)
    }
  }
  print('<p>Slip</p>')
  // 13 keys at 100 ms keep printing back for 1.3 seconds; 300 ms of quiet then release it. Below,
  // 34 keys last 3.4 seconds, and the page prints although no such pause came.
  await type(13)
  expect(opened).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(300)
  expect(opened).toHaveBeenCalledTimes(1)

  document.querySelector('iframe')!.remove()
  print('<p>Slip</p>')
  await type(34)
  expect(opened).toHaveBeenCalledTimes(2)
})
