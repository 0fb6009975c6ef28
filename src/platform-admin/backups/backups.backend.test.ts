import { afterAll, expect, it, vi } from 'vitest'
import { insert } from '../../../backend/schema/openSchema'
import {
  clientFor,
  newPerson,
  newTenant,
  type Person,
  serviceClient,
  startTestBackend,
} from '../../../backend/testing'
import { deleteBackups, type RestorePoint, restorePoints } from './backups'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
const files = serviceClient(backend).storage.from('system-backups')
afterAll(() => backend.close())

/** With a file of its own, as the server makes it. */
async function newBackup(scope: string, customer_id?: string, branch_id?: string) {
  const storage_path = `${customer_id ?? 'system'}/${branch_id ?? 'company'}/${scope}.json.gz`
  await files.upload(storage_path, new Blob(['all of it']))
  const record_counts = { sales: 10, __version: 5, notes: 'three' }
  await insert(db, 'system_backups', {
    backup_scope: scope,
    customer_id,
    branch_id,
    storage_path,
    record_counts,
  })
}

async function seenBy(person: Person): Promise<RestorePoint[]> {
  core.backendClient = await clientFor(backend, person)
  const { data, error } = await restorePoints()
  if (error) throw error
  return data!.sort((one, other) => one.place.localeCompare(other.place))
}

it('shows everybody the backups of what he administers, and deletes a file only with its row', async () => {
  const [ours, theirs] = [await newTenant(backend), await newTenant(backend)]
  const franchisee = await newPerson(backend, 'franchisee_admin', {
    tenantId: ours.id,
    branchId: ours.branchId,
  })
  await newBackup('global')
  await newBackup('customer', ours.id)
  await newBackup('branch', ours.id, ours.branchId)
  await newBackup('customer', theirs.id)
  const scopes = async (person: Person) => (await seenBy(person)).map(({ backup_scope }) => backup_scope)

  expect(await scopes(await newPerson(backend, 'global_admin'))).toHaveLength(4)
  expect(await scopes(franchisee)).toEqual(['branch'])
  const all = await seenBy(ours.people.customer_admin)
  expect(all).toMatchObject([
    { backup_scope: 'branch', place: expect.stringMatching(/^Branch (\w+) \(\1\)$/), records: 10 },
    { backup_scope: 'customer', place: expect.stringMatching(/^Test /) },
  ])

  const filesOfOurs = async () => (await files.list(`${ours.id}/company`)).data!.length
  expect(await scopes(ours.people.branch_manager)).toEqual([])
  await expect(deleteBackups(all)).rejects.toThrow('No backup was deleted')
  expect(await filesOfOurs()).toBe(1)

  await seenBy(ours.people.customer_admin)
  expect(await deleteBackups(all)).toBe(2)
  expect(await filesOfOurs()).toBe(0)
  expect(await scopes(ours.people.customer_admin)).toEqual([])
})
