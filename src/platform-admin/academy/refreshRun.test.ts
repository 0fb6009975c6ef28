import { beforeEach, expect, it, vi } from 'vitest'
import { refreshContent } from './refreshRun'

const { call, notify } = vi.hoisted(() => ({
  call: vi.fn(),
  notify: { success: vi.fn(), warning: vi.fn(), error: vi.fn() },
}))
vi.mock('@/core/serverFunctions', () => ({ callServerFunction: call }))
vi.mock('@/core/errors/errorReporter', () => ({ reportError: vi.fn() }))
vi.mock('@/ui/layers/toast', () => ({ notify }))
vi.mock('./academyAdmin', () => ({ REFRESH: [] }))
beforeEach(() => vi.clearAllMocks())

const reply = (next_offset: number | null, ...statuses: string[]) => ({
  total: 6,
  done: next_offset === null,
  next_offset,
  results: statuses.map((status) => ({ status, title: status })),
})

it('says that all was written only after a whole run without a fault', async () => {
  call.mockResolvedValueOnce(reply(5, 'ok', 'ok')).mockResolvedValueOnce(reply(null, 'skipped'))
  await refreshContent('rewrite', 0)
  expect(call.mock.calls.map(([name, body]) => [name, body.offset])).toEqual([
    ['academy-bulk-refresh', 0],
    ['academy-bulk-refresh', 5],
  ])
  expect(notify.success).toHaveBeenCalledExactlyOnceWith('All articles rewritten')

  call.mockResolvedValueOnce(reply(null, 'created', 'error'))
  await refreshContent('missing', 0)
  call.mockResolvedValue(reply(5, 'ok'))
  await refreshContent('missing', 0)
  expect(call).toHaveBeenCalledTimes(103)
  expect(notify.warning).toHaveBeenCalledTimes(2)
  expect(notify.success).toHaveBeenCalledTimes(1)
})
