import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { sha256Hex } from '@/shared/stableJson'
import { TERMS } from '@/site/legal/texts/terms'
import { recordAcceptances } from '../../../backend/functions/legal/recordAcceptances'
import { type Backend, clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { browserNameFromUserAgent, readLegalConsents, withdrawMarketingConsent } from './legalConsents'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

it('shows what was accepted, with a digest of its text, and ends the consent to marketing alone', async () => {
  const { people } = await newTenant(backend)
  const { id } = people.customer_admin
  core.backendClient = await clientFor(backend, people.customer_admin)
  expect((await readLegalConsents(id)).profile.terms_accepted_at).toBeNull()

  const at = '2026-12-01T08:00:00+00:00'
  await backend.context.db.transaction((sql) =>
    recordAcceptances(sql, { userId: id, at, address: '203.0.113.7', userAgent: 'Test' }),
  )
  await backend.context.db.query('update profiles set marketing_consent = true where id = $1', [id])
  await withdrawMarketingConsent(id)
  const { profile, acceptances } = await readLegalConsents(id)
  expect(profile).toMatchObject({ terms_accepted_at: at, popia_version: '1.0', marketing_consent: false })
  const active = acceptances.filter(({ withdrawn_at }) => !withdrawn_at)
  expect(active.map(({ document_type }) => document_type).sort()).toEqual([
    'cpa',
    'indemnity',
    'popia',
    'terms',
  ])
  expect(active.find(({ document_type }) => document_type === 'terms')).toMatchObject({
    document_hash: await sha256Hex(TERMS),
  })

  core.backendClient = await clientFor(backend, people.branch_manager)
  await expect(withdrawMarketingConsent(id)).rejects.toThrow()
})

it.each([
  ['Mozilla/5.0 Chrome/140.0 Safari/537.36 Edg/140.0', 'Edge'],
  ['Mozilla/5.0 Chrome/140.0 Safari/537.36', 'Chrome'],
  ['curl/8', 'Other'],
  [null, '—'],
])('tells from "%s" that it was %s', (userAgent, name) => {
  expect(browserNameFromUserAgent(userAgent)).toBe(name)
})
