import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import type { DepositItem } from './deposits'
import { addReturned, issueEmptiesVoucher, recentReturnsQuery, totalOf } from './returns'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('pays deposits back once, at what the items are worth', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  const { rows } = await backend.context.db.query<DepositItem>(
    `insert into deposit_items (tenant_id, name, deposit_amount) values ($1, 'Bottle', 1.5), ($1, 'Crate', 20)
     returning id, name, deposit_amount`,
    [tenantId],
  )
  const [bottle, crate] = rows as [DepositItem, DepositItem]
  const counted = addReturned(addReturned([], bottle, 12), { ...bottle, deposit_amount: 1000 }, 12)
  const back = { id: crypto.randomUUID(), items: addReturned(counted, crate, 1), customerName: ' Thandi ' }
  expect(totalOf(back.items)).toBe(56)
  const place = { tenantId, branchId }

  core.backendClient = await clientFor(backend, people.cashier)
  await expect(issueEmptiesVoucher(place, back)).rejects.toThrow('no right')
  core.backendClient = await clientFor(backend, people.branch_manager)
  const answers = await Promise.all([issueEmptiesVoucher(place, back), issueEmptiesVoucher(place, back)])
  expect(answers[0]!.voucher_code).toMatch(/^EMP-[0-9A-F]{12}$/)
  expect(answers[0]).toEqual(answers[1])
  expect(answers[0]).toMatchObject({
    amount: 56,
    items: [{ name: 'Bottle', qty: 24, total_amount: 36 }, { qty: 1 }],
  })
  const { rows: vouchers } = await backend.context.db.query(
    'select remaining_balance, status from refund_vouchers where tenant_id = $1',
    [tenantId],
  )
  expect(vouchers).toEqual([{ remaining_balance: 56, status: 'active' }])
  expect(await recentReturnsQuery(branchId).queryFn()).toHaveLength(2)

  for (const qty of [0, -5]) {
    const cheat = { ...back, id: crypto.randomUUID(), items: [{ ...back.items[0]!, qty }, back.items[1]!] }
    await expect(issueEmptiesVoucher(place, cheat)).rejects.toThrow('no deposit')
  }
  // The id of another voucher shows nobody its code.
  await backend.context.db.query(
    'insert into refund_vouchers (id, tenant_id, voucher_code, original_amount, remaining_balance) values ($1, $2, $3, 5, 5)',
    [tenantId, tenantId, 'VCH-SECRET'],
  )
  await expect(issueEmptiesVoucher(place, { ...back, id: tenantId })).rejects.toThrow()
})
