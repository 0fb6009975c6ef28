import { expect, it, vi } from 'vitest'
import { openWhenKnown } from './openAddress'

it('opens its window during the press, and closes it when there is nothing to show', async () => {
  const view = { opener: window, location: { replace: vi.fn() }, close: vi.fn() }
  const open = vi.spyOn(window, 'open').mockReturnValue(view as never)
  // Not awaited yet: the window has to be open before the promise of the address settles.
  const opening = openWhenKnown(async () => 'https://files.test/1')
  expect(open).toHaveBeenCalledTimes(1)
  await opening
  expect(view.location.replace).toHaveBeenCalledWith('https://files.test/1')
  expect(view.opener).toBeNull()

  const refused = openWhenKnown(() => Promise.reject(new Error('No such file')))
  await expect(refused).rejects.toThrow('No such file')
  expect(view.close).toHaveBeenCalledTimes(1)
  // A blocked window comes back as null.
  open.mockReturnValue(null)
  await expect(openWhenKnown(async () => '')).rejects.toThrow('Allow pop-ups')
})
