/*
 * Checks whom somebody may pay, by asking `managesAt` about two stores and the whole company for
 * each set of role, workplaces and grants.
 */
import { expect, it, vi } from 'vitest'
import { managesAt } from './managesAt'
import type { Rights } from './rightsWatch'

// An empty module is enough, since the answer comes from the rights handed in.
vi.mock('@/core/backendClient', () => ({}))

const at = (branch_id: string | null) => ({ customer_id: 'c', branch_id })
const may = (branch_id: string | null) => ({ ...at(branch_id), permission: 'pay_staff' })

it.each<[who: string, rights: Rights, store: boolean, nextStore: boolean, headOffice: boolean]>([
  [
    'manager of the store',
    { role: 'branch_manager', assignments: [at('s1')], grants: [] },
    true,
    false,
    false,
  ],
  ['head office', { role: 'hr_manager', assignments: [at(null)], grants: [] }, true, true, true],
  [
    'clerk for one store',
    { role: 'office', assignments: [at(null)], grants: [may('s1')] },
    true,
    false,
    false,
  ],
  ['clerk for all', { role: 'office', assignments: [at(null)], grants: [may(null)] }, true, true, true],
  [
    'clerk in one store',
    { role: 'office', assignments: [at('s1')], grants: [may(null)] },
    true,
    false,
    false,
  ],
  ['waiter', { role: 'waiter', assignments: [at('s1')], grants: [] }, false, false, false],
  ['operator', { role: 'super_admin', assignments: [], grants: [] }, true, true, true],
])('knows whom a %s pays', (_who, rights, ...expected) => {
  // The places stand in the order of the three expected values. A grant for all stores still
  // reaches only `s1` when its holder works there, because the assignment is checked first.
  expect(['s1', 's2', null].map((place) => managesAt(rights, 'pay_staff', 'c', place))).toEqual(expected)
})
