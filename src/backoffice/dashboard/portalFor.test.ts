import { expect, it } from 'vitest'
import type { PortalScope } from '@/core/portal/portalScope'
import { portalFor } from './portalFor'

const company: PortalScope = { type: 'customer', tenantId: 'c1' }
const branch: PortalScope = { type: 'branch', tenantId: 'c1', branchId: 'b1' }
const platform: PortalScope = { type: 'global' }

it.each([
  ['super_admin', platform, 'admin'],
  ['global_admin', company, 'customer'],
  ['global_admin', branch, 'branch'],
  // A scope without its ids says nothing.
  ['global_admin', { type: 'customer' }, 'admin'],
  ['branch_manager', { type: 'branch' }, 'branch'],
  ['customer_admin', platform, 'customer'],
  ['finance_manager', company, 'customer'],
  ['finance_manager', branch, 'branch'],
  ['franchisee_admin', { type: 'franchisee', franchiseeId: 'f1' }, 'customer'],
  // Left in the browser by somebody else: head office is not for a branch's people.
  ['branch_user', company, 'branch'],
  ['cashier', company, null],
  ['cashier', platform, null],
] as const)('%s in the scope %o gets %s', (role, scope, portal) => {
  expect(portalFor(scope, role)).toBe(portal)
})
