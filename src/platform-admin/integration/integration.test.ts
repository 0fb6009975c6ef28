import { expect, it } from 'vitest'
import { grouped, sumUp, whoIsMeant } from './integration'

it('groups a code by four letters, the last group as it comes', () => {
  expect(['ABCDEFGHJKLM', 'ABCDEFGHJK'].map(grouped)).toEqual(['ABCD EFGH JKLM', 'ABCD EFGH JK'])
})

it('counts events by what they mean, and lists only types that there are', () => {
  expect(sumUp([])).toMatchObject({ syncRate: 100, delivered: 0 })
  const event = (direction: string, event_type: string, status = 'delivered') => ({
    direction,
    event_type,
    status,
  })
  const sums = sumUp([
    event('inbound', 'trial_request'),
    event('outbound', 'trial_started', 'failed'),
    event('outbound', 'churn_risk'),
  ])
  expect(sums).toMatchObject({ syncRate: 67, delivered: 2, trials: 2, dealsWon: 0, churnRisk: 1 })
  expect(sums.inbound).toEqual({ count: 1, types: [{ type: 'trial_request', count: 1 }] })
  expect(sums.outbound.types.map(({ type }) => type)).toEqual(['trial_started', 'churn_risk'])
})

it('names a company rather than its person', () => {
  const payload = { name: 'Naledi', email: 'n@padstal.example' }
  expect(whoIsMeant({ ...payload, company_name: 'Padstal' })).toEqual(['Padstal', 'n@padstal.example'])
  expect(whoIsMeant(payload)).toEqual(['n@padstal.example', 'Naledi'])
  expect(whoIsMeant(null)).toEqual([])
})
