/*
 * Runs the register papers against a real test backend. It fills a register with 25 rows and a
 * correction, then prints the same day twice: as a certified month, which keeps the corrected row,
 * and as a return, which drops it.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { toForm } from '@/ui/record/formValues'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { generateCfrReturn } from './cfrReturns'
import { packPaper, returnPaper } from './registerPaper'
import { type EntryValues, entrySchema, generateCertificationPack, saveEntry } from './registers'

/**
 * vi.mock is moved above the imports, so its holder must be hoisted as well. The client is null
 * until the test has a tenant and puts one in.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('prints a month with what was corrected and its last hash, and a return without', async () => {
  const tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
  const store = { tenantId: tenant.id, branchId: tenant.branchId }
  // The last day of the month before: on 25 June 2025 this is 2025-06-01 less one day, 2025-05-31.
  // The month that is certified is thus over.
  const day = addDays(`${sastDateString().slice(0, 7)}-01`, -1)
  const enter = (more: object, supersedes_entry_id?: string) => {
    // The make carries angle brackets to show that typed text is escaped on paper.
    const fields = toForm(entrySchema('stock_firearms'), { entry_date: day, make: '<Baobab>' } as never)
    const values = { ...fields, ...more } as unknown as EntryValues
    const change = { id: crypto.randomUUID(), isNew: true, values, changes: values, seen: {} }
    return saveEntry(store, 'stock_firearms', { supersedes_entry_id })(change)
  }
  const rows = []
  // One after another, so that the numbers follow the loop. 25 rows fill a page exactly, and the
  // correction, number 26, opens the second.
  for (let number = 1; number <= 25; number++)
    rows.push(await enter({ serial_numbers: `S${number}, F${number}` }))
  // Index 24 is the row with S25.
  const last = await enter({ serial_numbers: 'S99', correction_reason: 'Misread' }, rows[24]!.id)

  const pack = await packPaper(
    await generateCertificationPack(store, 'stock_firearms', crypto.randomUUID(), day.slice(0, 7)),
  )
  expect(pack.match(/<section>/g)).toHaveLength(2)
  for (const text of [
    'Page 2 of 2',
    'Last row: 26',
    last.row_hash!,
    'S25, F25',
    'Corrected by seq 26',
    '&lt;Baobab&gt;',
  ]) {
    expect(pack).toContain(text)
  }

  // A period of one day is enough, as all the rows have the same date.
  const week = { type: 'saps_350a', isNil: false, start: day, end: day }
  const made = await generateCfrReturn(store, crypto.randomUUID(), week)
  const paper = await returnPaper(made)
  // 26 rows less the corrected one.
  expect(made.entry_count).toBe(25)
  expect(paper).toContain('Entries: 25')
  expect(paper).toContain('S99')
  expect(paper).not.toContain('S25')
})
