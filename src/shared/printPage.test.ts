import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { printHtmlInHiddenFrame } from './printPage'

const opened = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  opened.mockReset()
})

function print(html: string): HTMLIFrameElement {
  printHtmlInHiddenFrame(html)
  const frame = document.querySelector('iframe')!
  Object.assign(frame.contentWindow!, { print: opened, focus: () => {} })
  return frame
}

it('opens the dialog once, and leaves no frame behind', async () => {
  const frame = print('<p>Slip</p>')
  await vi.advanceTimersByTimeAsync(200)
  expect(opened).toHaveBeenCalledTimes(1)
  expect(frame.isConnected).toBe(true)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(opened).toHaveBeenCalledTimes(1)
  expect(frame.isConnected).toBe(false)
})

it('waits for a picture, but not for one that never comes', async () => {
  const frame = print('<img>')
  await vi.advanceTimersByTimeAsync(1000)
  expect(opened).not.toHaveBeenCalled()
  frame.contentDocument!.images[0]!.dispatchEvent(new Event('error'))
  await vi.advanceTimersByTimeAsync(300)
  expect(opened).toHaveBeenCalledTimes(1)

  frame.remove()
  print('<img>')
  await vi.advanceTimersByTimeAsync(5300)
  expect(opened).toHaveBeenCalledTimes(2)
})
