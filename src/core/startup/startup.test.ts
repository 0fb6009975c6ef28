/*
 * Tests what the page does around its own start and sleep: crashes reach the shell's journal
 * without launch passwords, and a woken tab is noticed. Both work by sending real events to the
 * window or document.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createShell } from '../shell/standIn'
import { installJournalHooks } from './journalHooks'
import { watchTabWake } from './watchTabWake'

afterEach(() => {
  window.tillora = undefined
  window.history.replaceState(null, '', '/')
  vi.restoreAllMocks()
})

it('writes crashes to the journal of the shell, and never the password of a launch link', () => {
  const { bridge, controls } = createShell('desktop')
  window.tillora = bridge
  // The password stands in the query and again behind the #, since both must be emptied.
  window.history.replaceState(null, '', '/?tu=till1&tp=secret#/terminal-login?tp=secret')
  installJournalHooks()
  // The stack repeats the address, so the secret could also leak through there.
  const error = Object.assign(new Error('No printer'), { stack: `at ${window.location.href}` })
  window.dispatchEvent(new ErrorEvent('error', { message: error.message, error }))
  expect(controls.calls.map(({ args }) => args[0])).toMatchObject([
    { kind: 'renderer-boot', detail: expect.stringContaining('/?tu=&tp=#/terminal-login?tp="') },
    { kind: 'window-error', detail: expect.stringContaining('No printer') },
  ])
  expect(JSON.stringify(controls.calls)).not.toContain('secret')
})

it('notices each return of a sleeping tab once', () => {
  const state = vi.spyOn(document, 'visibilityState', 'get')
  const woke = vi.fn()
  const stop = watchTabWake(woke)
  for (const visibility of ['visible', 'hidden', 'visible', 'visible', 'hidden', 'visible'] as const) {
    state.mockReturnValue(visibility)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  // The first visible is no return, nor is one that follows another visible; only the two after
  // hidden count.
  expect(woke).toHaveBeenCalledTimes(2)
  stop()
})
