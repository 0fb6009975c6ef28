/*
 * Checks the pure helpers behind the portal dialog: grouping by franchisee, search by full name,
 * and the state and title of a terminal. No backend is needed, as branches are built by hand and
 * the clock is passed in.
 */
import { expect, it } from 'vitest'
import {
  type BranchChoice,
  groupBranches,
  searchBranches,
  terminalState,
  terminalTitle,
} from './portalChoices'

const KAROO = { id: 'c1', name: 'Karoo Grill' }
/**
 * The name doubles as the id, and without a franchisee the store counts as corporate.
 */
const branch = (name: string, franchisee?: { id: string; name: string }): BranchChoice => ({
  id: name,
  name,
  code: name.slice(0, 3),
  franchisee_id: franchisee?.id ?? null,
  franchisees: franchisee ?? null,
  customers: KAROO,
})

it('lists stores under who runs them, also an owner without any', () => {
  const [anna, ben, gone] = ['Anna', 'Ben', 'Gone'].map((name) => ({ id: name, name }))
  // Gone runs a store but is missing from the franchisees passed below, so the group can only come
  // from the branch row.
  const stores = [branch('Harbour', ben), branch('Main Road'), branch('Station', gone)]
  const { corporate, groups } = groupBranches(stores, [anna!, ben!])
  expect(corporate.map(({ name }) => name)).toEqual(['Main Road'])
  expect(groups.map(({ name, branches }) => [name, branches.map((each) => each.name)])).toEqual([
    ['Anna', []],
    ['Ben', ['Harbour']],
    // Somebody who is no longer active still runs a store.
    ['Gone', ['Station']],
  ])
})

it.each([
  ['harb', ['Harbour']],
  ['karoo', ['Harbour', 'Main Road']],
  ['grill\\main', ['Main Road']],
  ['zebra', []],
])('finds branches by %s', (search, names) => {
  // Both stores belong to Karoo Grill, so "karoo" finds both, while "grill\main" matches across
  // the separator.
  const found = searchBranches([branch('Harbour'), branch('Main Road')], search)
  expect(found.map(({ name }) => name)).toEqual(names)
})

it('tells a till at work from one that went quiet', () => {
  const now = Date.parse('2027-01-01T10:00:00Z')
  const state = (seconds: number | null, is_active = true) =>
    terminalState(
      { is_active, last_activity: seconds === null ? null : new Date(now - seconds * 1000).toISOString() },
      now,
    )
  // The limit itself is already too late: 119 seconds is online, 120 is not.
  expect([state(119), state(120), state(null), state(1, false)]).toEqual([
    'Online',
    'Idle',
    'Idle',
    'Disabled',
  ])
  expect([terminalTitle('CPT-T12'), terminalTitle('CPT-T12-OLD')]).toEqual(['Terminal 12', 'CPT-T12-OLD'])
})
