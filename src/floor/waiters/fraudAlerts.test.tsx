import type { UseQueryResult } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { FraudAlerts } from './FraudAlerts'
import type { FraudAlert } from './waiterPerformance'

const ALERT = { id: 'a', alert_type: 'high_void_rate', severity: 'high', created_at: '2026-12-31T20:40:00Z' }

it.each([
  ['a failed read', { error: new Error('Failed to fetch') }, 'The alerts could not be loaded'],
  ['one that is under way', {}, 'Loading...'],
  ['no alert', { data: [] }, 'No active alerts — all clear ✓'],
  ['a record', { data: [{ ...ALERT, details: { voids: 3 } }] }, '{"voids":3}'],
  ['a text', { data: [{ ...ALERT, details: 'Three in an hour' }] }, 'Three in an hour'],
])('says good news only when it has any: %s', (_, found, text) => {
  render(<FraudAlerts found={found as UseQueryResult<FraudAlert[]>} />)
  expect(screen.getByText(text)).toBeTruthy()
  expect(screen.queryAllByText(/all clear/)).toHaveLength(text.includes('all clear') ? 1 : 0)
})
