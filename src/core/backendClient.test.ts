import { afterEach, expect, it, vi } from 'vitest'
import { backendClient } from './backendClient'

afterEach(() => void vi.unstubAllGlobals())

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

it('makes a request again that the database has undone because another one was in its way', async () => {
  const answers = [
    Response.json({ code: '40P01', message: 'deadlock detected' }, { status: 500 }),
    Response.json([{ id: 1 }]),
  ]
  vi.stubGlobal('fetch', async () => answers.shift())
  expect(
    await backendClient.from('branches').update({ name: 'Paarl' }).eq('id', 'x').select('id'),
  ).toMatchObject({
    data: [{ id: 1 }],
  })
})
