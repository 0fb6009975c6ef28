import { expect, it } from 'vitest'
import type { ReportDefinition } from './catalogue'
import { addressedReport, offeredReports, searchReports } from './offeredReports'

const report = (id: string, more: Partial<ReportDefinition> = {}): ReportDefinition => ({
  id,
  name: `The ${id}`,
  description: 'What was sold.',
  category: 'sales',
  load: async () => ({ default: () => null }),
  ...more,
})

const CATALOGUE = [
  report('tenders'),
  report('unbuilt', { load: undefined }),
  report('daypart', { requiresOption: 'reports.daypart' }),
  report('statements', { needsBook: true, category: 'finance' }),
  report('branches', { hqOnly: true, category: 'finance' }),
]

const idsOf = (reports: readonly ReportDefinition[]) => reports.map(({ id }) => id).join(' ')

it.each([
  [{}, 'tenders daypart statements branches'],
  [{ keepsBook: undefined }, 'tenders daypart statements branches'],
  [{ keepsBook: false }, 'tenders daypart branches'],
  [{ isBranch: true }, 'tenders daypart statements'],
  [{ isEnabled: () => false }, 'tenders statements branches'],
])('offers whoever is %o what he can use: %s', (more, ids) => {
  const reader = { isBranch: false, isEnabled: () => true, keepsBook: true, ...more }
  expect(idsOf(offeredReports(reader, CATALOGUE))).toBe(ids)
})

it.each([
  [' Tend', 'tenders'],
  ['finance', 'statements branches'],
  ['SOLD', idsOf(CATALOGUE)],
  ['nothing', ''],
])('finds by "%s": %s', (text, ids) => expect(idsOf(searchReports(CATALOGUE, text))).toBe(ids))

it('opens a report by its address where it can show something, also when its feature is off', () => {
  const opened = (id: string | null, isBranch = false) => addressedReport(id, isBranch, CATALOGUE)?.id
  expect([opened('daypart'), opened('branches')]).toEqual(['daypart', 'branches'])
  expect([opened('branches', true), opened('unbuilt'), opened('gone'), opened(null)]).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
  ])
})
