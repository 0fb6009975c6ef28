import { afterEach, expect, it, vi } from 'vitest'
import { watchLostFocus } from '@/ui/touch/keptFocus'

const restore = vi.fn()
afterEach(() => restore.mockReset())

it.each([
  ['brings the focus back when the card that was deleted had it', '<p><button>Delete</button></p>', 1],
  ['leaves rows alone that are scrolled out of sight', '<table><tr><td><button>Edit</button></table>', 0],
])('%s', async (_, content, times) => {
  document.body.innerHTML = `<main>${content}</main>`
  const stop = watchLostFocus(document.querySelector('main')!, restore)
  document.querySelector('button')!.focus()
  document.querySelector('main > *')!.remove()
  await Promise.resolve()
  expect(restore).toHaveBeenCalledTimes(times)
  stop()
})

it('lets somebody be who has gone elsewhere meanwhile', async () => {
  document.body.innerHTML = '<main><button>Delete</button></main><input>'
  const stop = watchLostFocus(document.querySelector('main')!, restore)
  document.querySelector('button')!.focus()
  document.querySelector('input')!.focus()
  document.querySelector('button')!.remove()
  await Promise.resolve()
  expect(restore).not.toHaveBeenCalled()
  stop()
})
