import { expect, it, vi } from 'vitest'
import { roleNow, shareRole } from './roleNow'

const backend = vi.hoisted(() => ({ role: 'branch_manager', asked: 0 }))
vi.mock('../backendClient', () => ({
  backendClient: {
    from: () => ({
      select: () => ({
        eq: async () => {
          backend.asked++
          return { data: [{ role: backend.role }], error: null }
        },
      }),
    }),
  },
}))

it('asks once for all who want to know at the same time, and anew for whoever comes later', async () => {
  expect(await Promise.all([roleNow('u1'), roleNow('u1')])).toEqual(['branch_manager', 'branch_manager'])
  expect(backend.asked).toBe(1)
  backend.role = 'cashier'
  expect(await roleNow('u1')).toBe('cashier')

  // A part of the page asks for all of the rights, after another one that wants the role alone.
  const early = roleNow('u1')
  shareRole('u1', Promise.resolve('waiter'))
  expect(await early).toBe('waiter')
  expect(backend.asked).toBe(2)

  let fail = (_: Error) => {}
  const failing = new Promise<string>((_, reject) => {
    fail = reject
  })
  shareRole('u1', failing)
  const waiting = roleNow('u1')
  setTimeout(fail, 0, new Error('Failed to fetch'))
  await expect(waiting).rejects.toThrow('Failed to fetch')
  expect(await roleNow('u1')).toBe('cashier')

  // On a line that was lost it never comes.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1000)
  shareRole('u1', new Promise(() => {}))
  clock.mockReturnValue(5000)
  expect(await roleNow('u1')).toBe('cashier')
})
