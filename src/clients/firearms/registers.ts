import { backendClient } from '@/core/backendClient'
import type { Place as TillPlace } from '@/core/place'
import { type Insert, type Row, readRow } from '@/core/writes'
import { day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** Each store has its own licence, and its own registers. */
export type Store = Pick<TillPlace, 'tenantId' | 'branchId'>

/** The registers that the regulations ask for, in their order. */
export const REGISTER_TYPES = [
  { value: 'stock_firearms', label: 'Stock — Firearms', regulation: 'Reg 37(1)' },
  { value: 'stock_ammunition', label: 'Stock — Ammunition', regulation: 'Reg 37(2)' },
  { value: 'safe_custody', label: 'Safe Custody', regulation: 'Reg 37(3)' },
  { value: 'personnel', label: 'Personnel', regulation: 'Reg 37(4)' },
  { value: 'parts', label: 'Firearm Parts', regulation: 'Reg 37(1A)' },
] as const

export type RegisterType = (typeof REGISTER_TYPES)[number]['value']

export const DIRECTIONS = [
  { value: 'debit', label: 'Debit (received)' },
  { value: 'credit', label: 'Credit (issued/sold)' },
]

export const SIGNATURE_MODES = [
  { value: 'wet_ink', label: 'Wet ink — print for signature (ECTA-safe default)' },
  { value: 'captured_image', label: 'Captured signature image' },
  { value: 'aes', label: 'Advanced Electronic Signature' },
]

const SIGNATURES: Record<string, string> = { captured_image: 'Captured image', aes: 'AES' }

export const signatureOf = (mode: string | null | undefined): string => SIGNATURES[mode ?? ''] ?? 'Wet ink'

export const entriesOf =
  ({ tenantId, branchId }: Store, type: RegisterType) =>
  () =>
    backendClient
      .from('fc_register_list')
      .select()
      .eq('tenant_id', tenantId)
      .eq('branch_id', branchId)
      // Types take every column of a view for one that may be empty.
      .eq('register_type', type) as unknown as ReturnType<RowSource<ListedEntry>>

export type RegisterEntry = Row<'fc_register_entries'> & {
  corrections?: Pick<Row<'fc_register_entries'>, 'entry_seq' | 'correction_reason'>[] | null
}

export type ListedEntry = RegisterEntry & { words: string }

/** What shows rows of the registers. */
export const SHOWS_ENTRIES = ['fc_register_entries', 'fc_register_list']

type Subject = Pick<
  RegisterEntry,
  'make' | 'model' | 'stock_number' | 'ammo_quantity' | 'ammo_calibre' | 'ammo_make'
> & { register_type: string }

/** What a row is about: "100 × 9 mm (Karoo Cartridge)" or "Baobab P9". */
export function subjectOf(entry: Subject): string {
  if (entry.register_type === 'stock_ammunition') {
    const make = entry.ammo_make ? ` (${entry.ammo_make})` : ''
    return `${entry.ammo_quantity ?? '—'} × ${entry.ammo_calibre ?? '—'}${make}`
  }
  return [entry.make, entry.model].filter(Boolean).join(' ') || entry.stock_number || '—'
}

export const partyOf = (entry: Pick<RegisterEntry, 'party_full_names' | 'party_surname'>): string =>
  [entry.party_full_names, entry.party_surname].filter(Boolean).join(' ') || '—'

/** What else is to be known of a row: by which it was corrected, and why, and when it happened. */
export function noteOf({ corrections, correction_reason, happened_on }: RegisterEntry): string {
  const [correction] = corrections ?? []
  return [
    correction && `↳ Corrected by seq ${correction.entry_seq} — ${correction.correction_reason}`,
    happened_on && `Of ${day(happened_on)}`,
    correction_reason && `Correction: ${correction_reason}`,
  ]
    .filter(Boolean)
    .join('. ')
}

const text = z.string()

const fields = z.object({
  entry_date: text.check(z.minLength(1, 'Enter the day')),
  direction: text,
  recorded_by_name: text,
  make: text,
  model: text,
  calibre: text,
  serial_numbers: text,
  ammo_calibre: text,
  ammo_make: text,
  ammo_quantity: z.nullable(z.number()),
  party_full_names: text,
  party_surname: text,
  party_id_number: text,
  party_registration_no: text,
  signature_mode: text,
  correction_reason: text,
})

export type EntryValues = z.output<typeof fields>

const needs = (path: string, message: string, isMet: (values: EntryValues) => boolean) =>
  z.refine<EntryValues>(isMet, { path: [path], message })

/** A row is permanent, so it has to be about something. The backend asks for the same. */
const about = {
  personnel: [
    needs('party_full_names', 'Enter the name of the person', (row) =>
      Boolean(row.party_full_names.trim() || row.party_surname.trim()),
    ),
  ],
  stock_ammunition: [
    needs('ammo_calibre', 'Enter the calibre', (row) => row.ammo_calibre.trim() !== ''),
    needs('ammo_quantity', 'Enter the number of cartridges', (row) => (row.ammo_quantity ?? 0) > 0),
  ],
  other: [
    needs('make', 'Enter a make or a serial number', (row) =>
      Boolean(row.make.trim() || row.serial_numbers.trim()),
    ),
  ],
}

const checksOf = (type: RegisterType) =>
  type === 'personnel' || type === 'stock_ammunition' ? about[type] : about.other

const withReason = needs('correction_reason', 'Reason is required for a correction', (row) =>
  Boolean(row.correction_reason.trim()),
)

export const entrySchema = (type: RegisterType, isCorrection = false) =>
  fields.check(...checksOf(type), ...(isCorrection ? [withReason] : []))

/** Several marks of one firearm, such as those of frame and barrel, are typed in one field. */
export const serialsOf = (typed: string): string[] | null => {
  const serials = typed.split(',').flatMap((serial) => serial.trim() || [])
  return serials.length > 0 ? serials : null
}

/** Rows are never changed: what a lost answer hides is on the register, or it isn't. */
async function addOnce<Table extends 'fc_register_entries' | 'fc_certification_packs' | 'fc_cfr_returns'>(
  table: Table,
  row: Insert<Table> & { id: string },
): Promise<Row<Table>> {
  const { data, error } = await backendClient
    .from(table)
    .insert(row as never)
    .select()
    .single()
  if (!error) return data as unknown as Row<Table>
  const made = error.code === '23505' && (await readRow(table, row.id))
  if (!made) throw error
  return made
}

/** Adds a row: by hand, for a sale whose buyer the system didn't know, or in place of one that was wrong. */
export const saveEntry =
  (
    place: Store,
    type: RegisterType,
    origin: { source_event_id?: string; supersedes_entry_id?: string } = {},
  ) =>
  ({ id, values }: RecordChange<EntryValues>) => {
    const isAmmunition = type === 'stock_ammunition'
    const typed = Object.fromEntries(
      Object.entries(values).map(([name, value]) => [name, value === '' ? null : value]),
    ) as Omit<Insert<'fc_register_entries'>, 'serial_numbers'>
    return addOnce('fc_register_entries', {
      ...typed,
      entry_date: values.entry_date,
      serial_numbers: isAmmunition ? null : serialsOf(values.serial_numbers),
      ...origin,
      id,
      tenant_id: place.tenantId,
      branch_id: place.branchId,
      register_type: type,
    })
  }

export const newEntry = () => ({
  entry_date: sastDateString(),
  direction: 'credit',
  signature_mode: 'wet_ink',
})

/** What a form shows of a row, or of a movement that isn't on the register yet. */
export function toEntryForm(entry: Partial<RegisterEntry>) {
  const { id: _, serial_numbers, ...row } = entry
  return {
    ...row,
    serial_numbers: serial_numbers?.join(', ') ?? null,
    signature_mode: entry.signature_mode ?? 'wet_ink',
  }
}

export async function generateEntries(
  { tenantId, branchId }: Store,
  from: string,
  to: string,
): Promise<number> {
  const { data } = await backendClient
    .rpc('fc_generate_entries_from_events', {
      p_tenant: tenantId,
      p_branch: branchId,
      p_from: from,
      p_to: to,
    })
    .throwOnError()
  return data
}

/** Something that came or went, as it will stand on the register. */
export type Movement = Pick<
  RegisterEntry,
  | 'direction'
  | 'make'
  | 'model'
  | 'calibre'
  | 'stock_number'
  | 'serial_numbers'
  | 'ammo_calibre'
  | 'ammo_make'
  | 'ammo_quantity'
  | 'party_full_names'
  | 'party_surname'
  | 'party_id_number'
  | 'party_registration_no'
> & { source_event_id: string; register_type: RegisterType; happened_on: string }

export interface OpenMatters {
  /** Sales of which nobody knows the buyer. */
  movements: Movement[]
  products: { id: string; name: string; is_untracked: boolean }[]
  tills: { name: string; heard_at: string }[]
}

export const openMattersQuery = (branchId: string) => ({
  queryKey: ['fc_register_entries', 'open-matters', branchId],
  queryFn: async () => {
    const { data } = await backendClient.rpc('firearms_open_matters', { _branch_id: branchId }).throwOnError()
    return data as unknown as OpenMatters
  },
  // A till may have sold something since.
  staleTime: 0,
})

export interface RegisterCheck {
  rows: number
  broken_at: number | null
  lost_month: string | null
}

export const registerCheckQuery = (branchId: string, type: RegisterType) => ({
  queryKey: ['fc_register_entries', 'check', branchId, type],
  queryFn: async () => {
    const { data } = await backendClient
      .rpc('check_firearms_register', { _branch_id: branchId, _register_type: type })
      .throwOnError()
    return data as unknown as RegisterCheck
  },
})

export type CertificationPack = Row<'fc_certification_packs'>

export const packsQuery = (branchId: string, type: RegisterType) => ({
  queryKey: ['fc_certification_packs', branchId, type],
  queryFn: async () => {
    const { data } = await backendClient
      .from('fc_certification_packs')
      .select()
      .eq('branch_id', branchId)
      .eq('register_type', type)
      .order('period_start', { ascending: false })
      .throwOnError()
    return data
  },
})

/** The backend brings the register up to date and fills in the numbers. */
export const generateCertificationPack = (
  { tenantId, branchId }: Store,
  type: RegisterType,
  id: string,
  month: string,
) =>
  addOnce('fc_certification_packs', {
    id,
    tenant_id: tenantId,
    branch_id: branchId,
    register_type: type,
    period_start: `${month}-01`,
    period_end: `${month}-01`,
  })

export { addOnce }
