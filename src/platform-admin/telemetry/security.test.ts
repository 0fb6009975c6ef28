import { afterEach, expect, it, vi } from 'vitest'
import type { Tables } from '@/core/database.types'
import { bandwidth, solveRate } from './edge'
import { failureAlert, gather, incidentAlert } from './security'

afterEach(() => vi.useRealTimers())

it('tells of the first at once, and of a burst once in a while', () => {
  vi.useFakeTimers()
  const told: number[][] = []
  const alerts = gather<number>(5_000, (items) => told.push(items))
  alerts.add(1)
  alerts.add(2)
  alerts.add(3)
  expect(told).toEqual([[1]])
  vi.advanceTimersByTime(5_000)
  expect(told).toEqual([[1], [2, 3]])
  vi.advanceTimersByTime(10_000)
  alerts.add(4)
  alerts.add(5)
  alerts.stop()
  vi.advanceTimersByTime(10_000)
  expect(told).toEqual([[1], [2, 3], [4]])
})

it('puts alerts in words', () => {
  const incident = { incident_type: 'too_many_failed_sign_ins', ip_address: '203.0.113.9', severity: '' }
  expect(incidentAlert(incident as Tables<'security_incidents'>)).toEqual({
    title: 'Security Incident: too many failed sign ins',
    description: 'IP: 203.0.113.9 — Severity: medium',
    notice: { title: 'Security Alert: MEDIUM', body: 'too many failed sign ins from IP 203.0.113.9' },
  })
  const failure = { email: null, ip_address: '203.0.113.9', failure_reason: null } as Tables<'login_attempts'>
  expect(failureAlert([failure]).title).toBe('Failed login: unknown')
  expect(failureAlert([failure, failure]).title).toBe('2 failed logins')
})

it('tells what has come through, and how many were people', () => {
  expect([0, 1023, 1024, 1536, 1_048_576].map(bandwidth)).toEqual(['0 B', '1023 B', '1 KB', '1.5 KB', '1 MB'])
  const rates = [
    { total: 3, passed: 2 },
    { total: 0, passed: 0 },
  ]
  expect(rates.map(solveRate)).toEqual(['67%', '—'])
})
