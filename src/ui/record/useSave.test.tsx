import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { renderHook } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { missingText } from '@/shared/missing'
import { toasts } from '@/testing/toasts'
import { type SaveOptions, useSave } from './useSave'

vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))

beforeEach(() => void toasts.splice(0))

const client = new QueryClient()

async function save(work: () => Promise<string>, options: SaveOptions<void, string>) {
  const { result } = renderHook(() => useSave(work, options), {
    wrapper: ({ children }) => <QueryClientProvider client={client}>{children}</QueryClientProvider>,
  })
  await result.current.attempt()
  return toasts.at(-1)
}

it('says in two lines what was done, and why something was not', async () => {
  const done = async () => 'GRV-7'
  expect(await save(done, { success: 'Saved' })).toBe('Saved')
  expect(
    await save(done, { success: (number) => ({ title: 'Success', description: `${number} created` }) }),
  ).toBe('Success: GRV-7 created')
  const refused = () => Promise.reject(new Error('The period is closed'))
  expect(await save(refused, { failure: 'Posting failed' })).toBe('Posting failed: The period is closed')
  expect(await save(refused, { failure: { title: 'Error', description: 'Failed to update' } })).toBe(
    'Error: Failed to update: The period is closed',
  )
})

it.each([
  ['Title', 'Title is required'],
  ['Reason (required — recorded in the audit log)', 'Reason is required'],
  ['Who paid?', 'Fill this in'],
  [undefined, 'Fill this in'],
])('names what is missing under "%s"', (label, text) => {
  expect(missingText(label)).toBe(text)
})
