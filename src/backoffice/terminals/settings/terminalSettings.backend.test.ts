import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../../backend/testing'
import { TERMINAL_SETTINGS_DEFAULTS, withDefaults } from './settingFields'
import {
  readShownSections,
  readTerminalWithSettings,
  saveTerminalSettings,
  showSection,
} from './terminalSettingsRecord'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('fills what a stored record lacks, keeps fields it does not know, and no such section', () => {
  const stored = { receipt: { copies: 2, newer: 'x' }, orders: null, gone: { a: 1 } }
  expect(withDefaults(stored)).toEqual({
    ...TERMINAL_SETTINGS_DEFAULTS,
    receipt: { ...TERMINAL_SETTINGS_DEFAULTS.receipt, copies: 2, newer: 'x' },
  })
  expect(Object.keys(withDefaults(null))).toHaveLength(11)
})

it('has one record for a terminal, which only its administrators write', async () => {
  const { terminalId, people } = await newTenant(backend)
  core.backendClient = await clientFor(backend, people.customer_admin)
  const first = await readTerminalWithSettings(terminalId)
  expect(first!.settings).toEqual(TERMINAL_SETTINGS_DEFAULTS)

  const scanOnly = withDefaults({ setup_options: { scan_only_mode: true } })
  await saveTerminalSettings(first!, scanOnly)
  // Somebody else has opened the editor before there was a record.
  await expect(saveTerminalSettings(first!, first!.settings)).rejects.toThrow(/Somebody else/)
  const second = await readTerminalWithSettings(terminalId)
  expect(second!.settings).toEqual(scanOnly)

  core.backendClient = await clientFor(backend, people.branch_manager)
  await expect(saveTerminalSettings(second!, first!.settings)).rejects.toThrow()
  expect((await readTerminalWithSettings(terminalId))!.settings).toEqual(scanOnly)
})

it('shows a floor section once, however often it is ticked', async () => {
  const { terminalId, branchId, people } = await newTenant(backend)
  core.backendClient = await clientFor(backend, people.customer_admin)
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into floor_sections (branch_id, name) values ($1, 'Terrace') returning id`,
    [branchId],
  )
  const terrace = rows[0]!.id
  await showSection(terminalId, terrace, true)
  await showSection(terminalId, terrace, true)
  expect(await readShownSections(terminalId)).toEqual([terrace])
  await showSection(terminalId, terrace, false)
  expect(await readShownSections(terminalId)).toEqual([])
})
