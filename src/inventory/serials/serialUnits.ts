import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { contains } from '@/ui/dataTable/backendRows'

/** Where a unit can be, in the order in which it is offered. */
export const UNIT_STATUSES = [
  { value: 'in_stock', label: 'In stock' },
  { value: 'allocated', label: 'Allocated' },
  { value: 'picked', label: 'Picked' },
  { value: 'in_transit', label: 'In transit' },
  { value: 'sold', label: 'Sold' },
  { value: 'returned', label: 'Returned' },
  { value: 'in_repair', label: 'In repair' },
  { value: 'on_loan', label: 'On loan' },
  { value: 'rented_out', label: 'Rented out' },
  { value: 'consigned', label: 'Consigned' },
  { value: 'written_off', label: 'Written off' },
  { value: 'lost_stolen', label: 'Lost/stolen' },
]

const MOVED_BY_DOCUMENTS = ['in_transit', 'rented_out', 'consigned']

export const SET_BY_HAND = UNIT_STATUSES.filter(({ value }) => !MOVED_BY_DOCUMENTS.includes(value))

const MOST_FOUND = 100

/** Anywhere in the company, by any part of a number. */
export const foundUnits = (tenantId: string, text: string) => ({
  queryKey: ['stock_units', 'lookup', tenantId, text],
  queryFn: async () => {
    const { data } = await backendClient
      .from('stock_units')
      .select('id, serial_number, unit_number, status, received_at, product:products(name)')
      .eq('tenant_id', tenantId)
      .or([contains('serial_number', text), contains('unit_number', text)].join())
      .order('received_at', { ascending: false, nullsFirst: false })
      .order('id')
      .limit(MOST_FOUND)
      .throwOnError()
    return data
  },
  enabled: Boolean(tenantId && text),
})

export const serialExceptions = (tenantId: string) => ({
  queryKey: ['stock_units', 'exceptions', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .rpc('get_serial_integrity_exceptions', { p_tenant_id: tenantId })
        .order('unit_id')
        .order('issue')
        .order('detail')
        .range(from, to),
    ),
  enabled: Boolean(tenantId),
})

export const serialUnit = (id: string) => ({
  queryKey: ['stock_units', 'sheet', id],
  queryFn: async () => {
    const { data } = await backendClient
      .from('stock_units')
      .select(
        `*, product:products(name, sku), branch:branches(name), tenant:customers(name),
         identifiers:stock_unit_identifiers(id, identifier_type, identifier_value, is_primary)`,
      )
      .eq('id', id)
      .order('created_at', { referencedTable: 'stock_unit_identifiers' })
      .maybeSingle()
      .throwOnError()
    return data
  },
})

export type SerialUnit = NonNullable<Awaited<ReturnType<ReturnType<typeof serialUnit>['queryFn']>>>

/** The latest event first. */
export const unitTimeline = (id: string) => ({
  queryKey: ['stock_units', 'timeline', id],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('v_stock_unit_timeline')
        .select('*')
        .eq('unit_id', id)
        .order('occurred_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})

export type UnitEvent = Awaited<ReturnType<ReturnType<typeof unitTimeline>['queryFn']>>[number]

export const unitName = ({
  id,
  serial_number,
  unit_number,
}: Pick<SerialUnit, 'id' | 'serial_number' | 'unit_number'>) => serial_number || unit_number || id

export const statusChange = ({
  previous_status,
  new_status,
}: Pick<UnitEvent, 'previous_status' | 'new_status'>) =>
  previous_status && new_status ? `${previous_status} → ${new_status}` : null

export interface StatusChange {
  status: string
  clientId: string
  note: string
}

export async function changeSerialUnitStatus(unit: SerialUnit, { status, clientId, note }: StatusChange) {
  await backendClient
    .rpc('change_unit_status', {
      p_unit_id: unit.id,
      p_seen: unit.status,
      p_status: status,
      // Null where nobody buys it. Left out, the backend would look for another procedure.
      p_client_id: (clientId || null)!,
      p_note: note,
    })
    .throwOnError()
}

const AWAY = ['sold', 'on_loan', 'rented_out', 'consigned']

/** Who has it now. Whom it was sold to before it came back is history. */
export async function currentHolder({ status, client_id, branch }: SerialUnit): Promise<string> {
  if (!AWAY.includes(status)) return `${branch?.name ?? ''} (dealer stock)`.trim()
  if (!client_id) return 'Unknown'
  const { data: client } = await backendClient
    .from('fin_customers')
    .select('display_name, first_name, last_name, name')
    .eq('id', client_id)
    .maybeSingle()
    .throwOnError()
  if (client) {
    const fullName = [client.first_name, client.last_name].filter(Boolean).join(' ').trim()
    return client.display_name || fullName || client.name
  }
  // A till writes down the patron.
  const { data: patron } = await backendClient
    .from('patrons')
    .select('name')
    .eq('id', client_id)
    .maybeSingle()
    .throwOnError()
  return patron?.name || 'Unknown'
}
