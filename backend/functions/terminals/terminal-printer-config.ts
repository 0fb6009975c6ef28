import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import type { Sql } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'
import { placeOf } from '../runtime/terminals'

const CONNECTIONS = ['browser', 'usb', 'network', 'network_ip', 'bluetooth', 'qz', 'qz_tray'] as const

const text = z.string().trim().min(1).max(200)

/** What was chosen. Whose it is follows from the terminal, and all else from the row that it had. */
const chosenPrinter = z.object({
  /** Of a new row: slips that wait for the printer name it already. */
  id: z.uuid().nullish(),
  name: text,
  connection_type: z.enum(CONNECTIONS),
  qz_printer_name: text.nullish(),
  ip_address: text.nullish(),
  port: z.number().int().min(1).max(65_535).nullish(),
  client_kind: z.enum(['desktop', 'web']).nullish(),
})

/** The receipt and the kitchen printer that are chosen at a terminal for that terminal. */
export default serverFunction({
  access: 'anyone',
  input: z.object({
    action: z.enum(['list', 'save']),
    terminalId: z.uuid(),
    branchId: z.uuid().nullish(),
    customerId: z.uuid().nullish(),
    /** Absent where an administrator has taken the terminal over on a device that isn't registered for it. */
    deviceId: z.string().min(1).nullish(),
    printerType: z.enum(['thermal_slip', 'kitchen']),
    printer: chosenPrinter.nullish(),
  }),
  async run({ sql, caller, input }) {
    const { action, printerType, printer, deviceId, terminalId, branchId, customerId } = input
    const terminalAuth = deviceId ? { terminalId, branchId, customerId, deviceId } : null
    const place = await placeOf({ sql, caller }, { branchId, terminalAuth })
    // Two saves at once would else add two rows.
    const { rows } = await sql.query('select from terminals where id = $1 and branch_id = $2 for update', [
      terminalId,
      place.branchId,
    ])
    if (!rows[0]) throw new Refusal('This terminal belongs to another branch.', { code: 'OTHER_BRANCH' })
    const terminal = { terminalId, branchId: place.branchId, printerType }
    if (action === 'list') return { ok: true as const, printers: await list(sql, terminal), printer: null }
    if (!printer) throw new Refusal('No printer was named.', { code: 'INVALID' })
    return { ok: true as const, printers: null, printer: await save(sql, terminal, printer) }
  },
})

interface Chosen {
  terminalId: string
  branchId: string
  printerType: string
}

async function list(sql: Sql, { branchId, printerType }: Chosen): Promise<Row<'branch_printers'>[]> {
  const { rows } = await sql.query<{ printers: Row<'branch_printers'>[] }>(
    `select coalesce(jsonb_agg(p order by name, id), '[]') as printers from branch_printers p
     where branch_id = $1 and printer_type = $2 and is_active`,
    [branchId, printerType],
  )
  return rows[0]!.printers
}

const OWN = `branch_id = $1 and assigned_terminal_id = $2 and printer_type = $3 and assigned_station_id is null
  and client_kind is not distinct from $4`

/**
 * Changes the row that is this terminal's already, and never one that others print on. A new one prints as many copies
 * as the branch's printer did before.
 */
async function save(
  sql: Sql,
  { terminalId, branchId, printerType }: Chosen,
  printer: z.output<typeof chosenPrinter>,
): Promise<Row<'branch_printers'>> {
  const own = [branchId, terminalId, printerType, printer.client_kind ?? null]
  const { rows: known } = await sql.query<{ id: string }>(
    `select id from branch_printers where ${OWN} order by is_active desc, created_at, id`,
    own,
  )
  const reach = [
    ...[printer.name, printer.connection_type, printer.qz_printer_name ?? null],
    ...[printer.ip_address ?? null, printer.port ?? null],
  ]
  if (known[0]) {
    // Of several the till would take the first by name.
    const others = known.slice(1).map(({ id }) => id)
    await sql.query('update branch_printers set is_active = false where id = any ($1::uuid[])', [others])
  }
  const { rows } = await sql.query<{ printer: Row<'branch_printers'> }>(
    known[0]
      ? `update branch_printers p set name = $1, connection_type = $2, qz_printer_name = $3, ip_address = $4, port = $5,
           is_active = true, status = 'online'
         where id = $6 returning to_jsonb(p) as printer`
      : `insert into branch_printers as p (name, connection_type, qz_printer_name, ip_address, port, id, branch_id,
           assigned_terminal_id, printer_type, client_kind, status, receipt_copies)
         select $1, $2, $3, $4, $5, coalesce($6, gen_random_uuid()), $7::uuid, $8, $9, $10, 'online', coalesce(
           (select receipt_copies from branch_printers
            where branch_id = $7 and printer_type = $9 and is_active and assigned_terminal_id is null
            order by name limit 1), 1)
         returning to_jsonb(p) as printer`,
    known[0] ? [...reach, known[0].id] : [...reach, printer.id ?? null, ...own],
  )
  return rows[0]!.printer
}
