/*
 * Runs the checklist's functions against a test backend, with a client signed in as the
 * administrator of a newly made tenant. That tenant is made once for both tests, and what one
 * writes stays for the next: the second leaves the terminals of its branch switched off.
 */
import type { User } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import {
  finishOnboarding,
  hasActiveTerminal,
  markOnboardingStep,
  openSteps,
  readChecklist,
} from './checklist'

/**
 * Hoisted, because the mock's factory runs before the imports are done. The client is filled in by
 * `beforeAll`, and the functions under test read it when they are called.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
})
afterAll(() => backend.close())

it('leads a new owner through the steps, and notes how far they came', async () => {
  const { id, email } = tenant.people.customer_admin
  const { db } = backend.context
  expect(await readChecklist(id)).toBeNull()
  await db.query('insert into signup_onboarding_checklist (user_id, tenant_id) values ($1, $2)', [
    id,
    tenant.id,
  ])
  await markOnboardingStep(id, 'add_product')
  const checklist = (await readChecklist(id))!
  expect(openSteps(checklist)).toHaveLength(5)
  expect(checklist.completed_at).toBeNull()

  vi.stubGlobal('navigator', { userAgent: 'Test' })
  // The audit row counts from the checklist handed in: six steps less five open ones gives 1.
  await finishOnboarding({ id, email, user_metadata: {} } as User, checklist, 'dismissed')
  expect(await readChecklist(id)).toMatchObject({ completed_at: expect.any(String) })
  const { rows } = await db.query(
    'select action, completed_steps, remaining_steps[1] as next from onboarding_completion_audit where user_id = $1',
    [id],
  )
  expect(rows).toEqual([{ action: 'dismissed', completed_steps: 1, next: 'Add a staff member' }])
})

it('sends nobody to a till that is switched off', async () => {
  const { id } = tenant.people.customer_admin
  expect(await hasActiveTerminal(id)).toBe(true)
  await backend.context.db.query('update terminals set is_active = false where branch_id = $1', [
    tenant.branchId,
  ])
  expect(await hasActiveTerminal(id)).toBe(false)
})
