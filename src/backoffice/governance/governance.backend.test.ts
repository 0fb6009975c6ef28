import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { readModuleSettings } from '@/frame/navigation/moduleVisibility'
import { type Backend, clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { saveModuleChoice } from './moduleSettings'
import { readSharing, type SharingMode, saveDefaultMode, saveStoreMode, sharingAt } from './sharing'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

it('keeps one choice for each module and place, and each administrator to his own branches', async () => {
  const tenant = await newTenant(backend)
  const everywhere = { tenantId: tenant.id, scope: 'branch', branchId: null } as const
  const here = { ...everywhere, branchId: tenant.branchId }
  const hidden = { moduleKey: 'grv', visible: false, gate: null }

  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
  await Promise.all([saveModuleChoice(everywhere, hidden), saveModuleChoice(everywhere, hidden)])
  await saveModuleChoice(everywhere, { ...hidden, gate: 'manage_finance' })

  const franchisee = await newPerson(backend, 'franchisee_admin', {
    tenantId: tenant.id,
    branchId: tenant.branchId,
  })
  core.backendClient = await clientFor(backend, franchisee)
  await expect(saveModuleChoice(everywhere, { ...hidden, visible: true })).rejects.toMatchObject({
    code: '42501',
  })
  await saveModuleChoice(here, { ...hidden, visible: true })

  // Whoever it concerns has to know it.
  core.backendClient = await clientFor(backend, tenant.people.cashier)
  const settings = await readModuleSettings(tenant.id)
  expect(settings.map((row) => [row.branch_id, row.visible, row.required_permission]).sort()).toEqual([
    [null, false, 'manage_finance'],
    [tenant.branchId, true, null],
  ])
  await expect(saveModuleChoice(here, hidden)).rejects.toMatchObject({ code: '42501' })
})

it('lets a store choose for itself, and follow head office again', async () => {
  const tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
  const at = async () => sharingAt(await readSharing(tenant.id), 'suppliers', tenant.branchId)
  const choose = async (mode: SharingMode | null, defaultMode: SharingMode) => {
    const { override } = await at()
    const store = { tenantId: tenant.id, branchId: tenant.branchId, entity: 'suppliers' }
    await saveStoreMode({ ...store, defaultMode, override }, mode)
  }
  expect(await at()).toEqual({ override: undefined, mode: 'shared' })
  await saveDefaultMode(tenant.id, 'suppliers', 'local')
  expect(await at()).toEqual({ override: undefined, mode: 'local' })

  await choose('shared', 'local')
  expect(await at()).toMatchObject({ override: { mode: 'shared' }, mode: 'shared' })
  await choose('local', 'local')
  expect(await at()).toEqual({ override: undefined, mode: 'local' })

  // What a store has chosen stays when head office thinks again.
  await choose('shared', 'local')
  await saveDefaultMode(tenant.id, 'suppliers', 'shared')
  expect(await at()).toMatchObject({ override: { mode: 'shared' } })
  expect((await readSharing(tenant.id)).rules).toHaveLength(1)
  await choose(null, 'shared')
  expect(await at()).toEqual({ override: undefined, mode: 'shared' })
})
