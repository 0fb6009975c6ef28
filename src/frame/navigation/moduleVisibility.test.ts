/*
 * Checks how stored choices decide whether a module is shown, and how a menu becomes the list of
 * modules that can be chosen about. One shared table of settings serves every row of the first
 * test, which varies the place and the right held. The second test reads the real branch menu, so
 * it depends on that menu's groups and titles.
 */
import { expect, it, vi } from 'vitest'
import { isModuleShown, listNavigationModules, type ModuleSetting } from './moduleVisibility'
import { getMenuForPortal } from './navigation'

// An empty object is enough: the module under test imports the client, but nothing here reads
// settings from the backend.
vi.mock('@/core/backendClient', () => ({}))

const setting = (module_key: string, more: Partial<ModuleSetting>): ModuleSetting => ({
  id: `${module_key} ${more.branch_id}`,
  module_key,
  scope: 'branch',
  branch_id: null,
  visible: true,
  required_permission: null,
  ...more,
})
/**
 * For `grv` the row without a branch hides it and the one for A shows it. A finds its own row
 * first, while B has none and falls back to the hidden one.
 */
const settings = [
  setting('grv', { visible: false }),
  setting('grv', { branch_id: 'A' }),
  setting('finance', { required_permission: 'manage_finance' }),
  setting('reports', { scope: 'hq', visible: false }),
  setting('reports', { branch_id: 'A', visible: false }),
  setting('module-visibility', { visible: false }),
]

it.each<[string, string | null, 'hq' | 'branch', string | undefined, string, boolean]>([
  ['hidden in all branches', 'grv', 'branch', 'B', '', false],
  ['hidden where no branch is named', 'grv', 'branch', undefined, '', false],
  ['shown by a branch of its own choice', 'grv', 'branch', 'A', '', true],
  ['shown in the other portal', 'grv', 'hq', undefined, '', true],
  ['hidden in one branch', 'reports', 'branch', 'A', '', false],
  ['shown in the branch beside it', 'reports', 'branch', 'B', '', true],
  ['kept from who lacks the right', 'finance', 'branch', 'A', 'manage_users', false],
  ['shown to who holds it', 'finance', 'branch', 'A', 'manage_finance', true],
  ['never decided about', 'stock', 'branch', 'A', '', true],
  ['never hidden: it brings the others back', 'module-visibility', 'branch', 'A', '', true],
  ['no module at all', null, 'branch', 'A', '', true],
])('a module is %s', (_case, key, scope, branchId, held, shown) => {
  expect(isModuleShown(settings, (permission) => permission === held, key, scope, branchId)).toBe(shown)
})

it('lists each module once in a group, under its first title, and pages with an address of their own nowhere', () => {
  const modules = listNavigationModules(getMenuForPortal('branch'))
  expect(modules.filter(({ moduleKey }) => moduleKey === 'hr')).toEqual([
    { groupLabel: 'HR & Payroll', title: 'Employees', moduleKey: 'hr' },
  ])
  // The same key is kept once per group, because the group's label is part of what makes an entry
  // a duplicate.
  expect(
    modules.filter(({ moduleKey }) => moduleKey === 'purchase-orders').map((each) => each.groupLabel),
  ).toEqual(['Buy', 'Stock'])
  expect(modules.map(({ title }) => title)).not.toContain('Kitchen Display')
})
