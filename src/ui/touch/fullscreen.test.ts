import { afterEach, expect, it, vi } from 'vitest'
import { askForFullscreen } from './fullscreen'

afterEach(() => vi.unstubAllGlobals())

it('takes the whole screen, unless the page lies in a frame of another', async () => {
  const requestFullscreen = vi.fn()
  vi.stubGlobal('document', { documentElement: { requestFullscreen } })
  const page = {}
  vi.stubGlobal('window', { self: page, top: {} })
  await askForFullscreen()
  expect(requestFullscreen).not.toHaveBeenCalled()
  vi.stubGlobal('window', { self: page, top: page })
  await askForFullscreen()
  expect(requestFullscreen).toHaveBeenCalledOnce()
})
