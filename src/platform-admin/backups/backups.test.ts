import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fileNameOf, runRestore, sizeText } from './backups'

const { invoke } = vi.hoisted(() => ({ invoke: vi.fn() }))
vi.mock('@/core/backendClient', () => ({ backendClient: { functions: { invoke } } }))

beforeEach(() => {
  vi.useFakeTimers()
  invoke.mockReset()
})
afterEach(() => void vi.useRealTimers())

const goesOn = { data: { done: false, restoreId: 'r', rowsRead: 1, rowsInAll: 2 }, error: null }
const writing = { data: { ...goesOn.data, rowsRead: 2 }, error: null }
const lost = { data: null, error: new Error('Failed to fetch') }
const done = { data: { done: true, dryRun: false, totalRestored: 7 }, error: null }

const restore = (stopper = new AbortController(), onProgress = () => {}) =>
  runRestore('backup', { dryRun: false, signal: stopper.signal, onProgress })

it('asks under one id until all is written, also after lost answers', async () => {
  for (const answer of [lost, goesOn, lost, done]) invoke.mockResolvedValueOnce(answer)
  const restoring = restore()
  await vi.runAllTimersAsync()
  expect(await restoring).toMatchObject({ totalRestored: 7 })
  expect(invoke).toHaveBeenCalledTimes(4)
  expect(new Set(invoke.mock.calls.map(([, { body }]) => body.restoreId)).size).toBe(1)
})

it('stops while it compares, and no more once it may have written', async () => {
  const stopper = new AbortController()
  for (const answer of [writing, lost, writing, done]) invoke.mockResolvedValueOnce(answer)
  const written = restore(stopper, () => stopper.abort())
  await vi.runAllTimersAsync()
  expect(await written).toMatchObject({ totalRestored: 7 })

  invoke.mockReset().mockResolvedValue(goesOn)
  await expect(restore(stopper)).rejects.toThrow(/abort/i)
  expect(invoke).toHaveBeenCalledTimes(1)
})

it.each([
  [null, '0 B'],
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1536, '1.5 KB'],
  [3 * 1024 ** 4, '3072 GB'],
])('writes a size of %s as %s', (bytes, text) => expect(sizeText(bytes)).toBe(text))

it('names a file so that every system takes it', () =>
  expect(fileNameOf({ place: 'Kitchen (CPT)', backup_name: 'Before / after: 1.2' })).toBe(
    'Kitchen_CPT_Before_after_1.2.json.gz',
  ))
