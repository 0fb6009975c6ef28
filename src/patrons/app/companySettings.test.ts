import { expect, it, vi } from 'vitest'
import { configurationSchema, saveConfiguration, saveFeatures } from './companySettings'

const asked = vi.hoisted(() => vi.fn(async (_name: string, _body: object) => ({ ok: true })))
vi.mock('@/core/serverFunctions', () => ({ callServerFunction: asked }))

it('sends what was changed, the features of wallets apart from the rest', async () => {
  await saveFeatures('company')({ changes: { wallet_topup_max_cents: 750 } })
  await saveConfiguration('company')({ changes: { loyalty_enabled: false } })
  expect(asked.mock.calls.map(([, body]) => body)).toEqual([
    { customerId: 'company', action: 'save_wallet_capabilities', patch: { wallet_topup_max_cents: 750 } },
    { customerId: 'company', action: 'save_settings', patch: { loyalty_enabled: false } },
  ])
})

it.each([
  ['terms_url', 'javascript:alert(1)', 'https://example.co.za/terms'],
  ['primary_color', 'blue', '#3B82F6'],
  ['support_email', 'office', 'office@example.co.za'],
] as const)('takes for %s no %s', (name, wrong, right) => {
  const { shape } = configurationSchema
  expect([wrong, right, ''].map((text) => shape[name].safeParse(text).success)).toEqual([false, true, true])
})
