import { expect, it } from 'vitest'
import { insightsOf } from './demoInsights'

/** So many actions in each module, the latest first. */
const actions = (tenant_id: string, ...uses: [module: string, count: number][]) =>
  uses.flatMap(([module, count]) =>
    Array.from({ length: count }, () => ({ tenant_id, module, created_at: '2027-01-02T10:00:00Z' })),
  )

it('finds who has explored enough to go live, the busiest first', () => {
  const rows = [
    ...actions('ready', ['Stock', 5], ['Sales', 10], ['Menu', 5]),
    ...actions('short', ['A', 4], ['B', 4], ['C', 4], ['D', 4], ['E', 3]),
    ...actions('narrow', ['Sales', 20], ['Stock', 20]),
  ]
  const companies = [{ name: 'Karoo Grill', contact_email: 'grill@x.test', demo_tenant_id: 'ready' }]
  expect(insightsOf(rows, companies)).toMatchObject([
    // Of equal counts the latest used.
    { tenantId: 'narrow', totalActions: 40, mostUsedModule: 'Sales', readyToConvert: false },
    {
      tenantId: 'ready',
      tenantName: 'Karoo Grill',
      contactEmail: 'grill@x.test',
      uniqueModules: ['Stock', 'Sales', 'Menu'],
      mostUsedModule: 'Sales',
      readyToConvert: true,
    },
    { tenantId: 'short', tenantName: 'Unknown Tenant', contactEmail: '', readyToConvert: false },
  ])
})
