/*
 * Drives the real client against a stubbed fetch to pin down what its own fetch wrapper adds: a
 * time limit, a repeat after a deadlock, and one common error for answers that break off. Each
 * test replaces fetch, which is put back afterwards.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { isNoReply } from '@/shared/failures/failures'
import { backendClient } from './backendClient'

afterEach(() => void vi.unstubAllGlobals())

it('gives a request up that nobody ever answers', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // Taken before the spy goes in. Looked up inside the mock, it would be the mock itself, calling
  // itself without end.
  const timeLimit = AbortSignal.timeout.bind(AbortSignal)
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeLimit(1))
  // Settles only through the signal, like a line that stalls without breaking. A request sent
  // without one would hang the test.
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
  // A status of 500 with a code that begins with 40 is what the wrapper repeats. The second
  // request takes the second answer; a third would get undefined.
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

const JSON_ANSWER = { headers: { 'content-type': 'application/json' } }
/**
 * Status and headers arrive in good order and only the reading of the body fails, so the failure
 * comes after fetch has resolved.
 */
const brokenOff = (words: Error) =>
  new ReadableStream({
    start(answer) {
      answer.enqueue(new TextEncoder().encode('{"balance":'))
      answer.error(words)
    },
  })

it.each<[string, () => BodyInit]>([
  [
    'Firefox',
    () => brokenOff(new TypeError('Content-Length header of network response exceeds response Body.')),
  ],
  ['Safari, which hands on the half', () => '{"balance":'],
  ['a browser with words that nobody knows', () => brokenOff(new Error('Socket went home'))],
])('knows an answer that breaks off in %s as none: what was sent may have landed', async (_, answer) => {
  // Builds a new body for each request, since a body can be read only once and two requests
  // follow.
  vi.stubGlobal('fetch', async () => new Response(answer(), JSON_ANSWER))
  const { error } = await backendClient.rpc('record_account_payment' as never)
  expect(isNoReply(error)).toBe(true)
  // The same failure must be recognised whether the caller reads it from the result or catches it.
  const thrown = backendClient.rpc('record_account_payment' as never).throwOnError()
  expect(isNoReply(await thrown.then(null, (reason) => reason))).toBe(true)
})
