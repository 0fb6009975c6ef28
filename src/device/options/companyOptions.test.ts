/*
 * Pins down what decides whether an option is on: first the branch's own choice, then the
 * company's, then the option's default, and on where there is none of these.
 */
import { expect, it, vi } from 'vitest'
import { type CompanyOptionRow, isOptionEnabled } from './companyOptions'

vi.mock('@/core/backendClient', () => ({}))

/**
 * Without a branch id the choice is the whole company's.
 */
const choice = (option_key: string, enabled: boolean, branch_id: string | null = null): CompanyOptionRow => ({
  id: `${option_key} ${branch_id}`,
  tenant_id: 't1',
  branch_id,
  option_key,
  enabled,
})
const choices = [
  choice('pos.tables', true, 'b1'),
  choice('pos.tables', false),
  choice('compliance.firearms', true),
  choice('scan.scan_to_sell', true, 'b1'),
  choice('later.option', false),
]

// With the same rows, pos.tables is on in b1 by its own row and off in b2 by the company's, while
// scan.scan_to_sell has only b1's row and so falls to its default in b2.
it.each<[string, CompanyOptionRow[] | undefined, string, string | null, boolean]>([
  ['the default, as long as nobody knows better', undefined, 'compliance.firearms', 'b1', false],
  ['the default of a feature that companies had before', undefined, 'ops.patron_app', null, true],
  ['the company’s choice in every branch', choices, 'compliance.firearms', 'b1', true],
  ['the branch’s choice over the company’s', choices, 'pos.tables', 'b1', true],
  ['the company’s choice in another branch', choices, 'pos.tables', 'b2', false],
  ['the company’s choice without a branch', choices, 'pos.tables', null, false],
  ['no other branch’s choice', choices, 'scan.scan_to_sell', 'b2', false],
  ['a choice about an option of a later release', choices, 'later.option', 'b1', false],
  ['on for what nobody knows', choices, 'unknown.option', 'b1', true],
])('%s', (_case, rows, key, branchId, enabled) => {
  expect(isOptionEnabled(rows, key, branchId)).toBe(enabled)
})
