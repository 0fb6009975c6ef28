import { expect, it, vi } from 'vitest'
import { backendClient } from './backendClient'

it('gives a request up that nobody ever answers', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const timeLimit = AbortSignal.timeout.bind(AbortSignal)
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeLimit(1))
  vi.stubGlobal('fetch', (_: unknown, { signal }: RequestInit = {}) => {
    return new Promise((_answer, giveUp) => {
      signal?.addEventListener('abort', () => giveUp(signal.reason))
    })
  })
  expect((await backendClient.from('branches').select('id')).error).not.toBeNull()
  expect((await backendClient.rpc('rebuild_account_balances' as never)).error).not.toBeNull()
  expect((await backendClient.functions.invoke('terminal-heartbeat')).error).not.toBeNull()
  const { error } = await backendClient.auth.signInWithPassword({ email: 'x@x.test', password: 'x' })
  expect(error).not.toBeNull()
})
