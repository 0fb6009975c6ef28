import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { loadFranchiseCounts } from './franchiseCounts'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

it("counts a company's own, and takes no failure for nought", async () => {
  const { id, branchId, people } = await newTenant(backend)
  const other = await newTenant(backend)
  for (const branch of [branchId, branchId, other.branchId]) {
    await backend.context.db.query(
      `insert into sales (branch_id, total_amount, payment_status)
       select $1, 10, unnest(array['completed', 'pending', 'voided'])`,
      [branch],
    )
  }
  core.backendClient = await clientFor(backend, people.customer_admin)
  expect(await loadFranchiseCounts(id)).toEqual({ branches: 1, users: 6, sales: 2, products: 0 })

  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  await expect(loadFranchiseCounts('no-id')).rejects.toBeTruthy()
  expect(logged).toHaveBeenCalled()
})
