import { z } from 'zod'
import type { Row } from '../../src/core/writes'
import type { Sql } from '../db/database'
import { serverFunction } from './runtime/define'
import { type Terminal, terminalAuth, trustedTerminal } from './runtime/terminals'

const CONNECTIONS = ['browser', 'usb', 'network', 'network_ip', 'bluetooth', 'qz', 'qz_tray'] as const

const text = z.string().trim().min(1).max(200)

/** What a terminal says of the printer that somebody chose on it. Whose it is follows from the terminal. */
const chosenPrinter = z.object({
  name: text,
  connection_type: z.enum(CONNECTIONS),
  qz_printer_name: text.nullish(),
  ip_address: text.nullish(),
  port: z.number().int().min(1).max(65_535).nullish(),
  client_kind: z.enum(['desktop', 'web', 'any']).nullish(),
})

/** A terminal's own receipt and kitchen printer, which are chosen on it. */
export default serverFunction({
  access: 'anyone',
  input: terminalAuth.extend({
    action: z.enum(['list', 'save']),
    printerType: z.enum(['thermal_slip', 'kitchen']),
    printer: chosenPrinter.nullish(),
  }),
  async run({ sql, input: { action, printerType, printer, ...identity } }) {
    const terminal = await trustedTerminal(sql, identity)
    if (action === 'save') {
      const chosen = chosenPrinter.parse(printer)
      return { ok: true as const, printer: await save(sql, terminal, printerType, chosen), printers: null }
    }
    const { rows } = await sql.query<{ printers: Row<'branch_printers'>[] }>(
      `select coalesce(jsonb_agg(p order by name, id), '[]') as printers from branch_printers p
       where branch_id = $1 and printer_type = $2 and is_active`,
      [terminal.branchId, printerType],
    )
    return { ok: true as const, printers: rows[0]!.printers, printer: null }
  },
})

/**
 * Changes the row that is this terminal's already, and never one that others print on. A new one prints as many copies
 * as the branch's printer did before.
 */
async function save(
  sql: Sql,
  { id, branchId }: Terminal,
  printerType: string,
  printer: z.output<typeof chosenPrinter>,
): Promise<Row<'branch_printers'>> {
  // A repeat that comes before the first answer would add a second row.
  await sql.query('select from terminals where id = $1 for update', [id])
  const values = [
    ...[branchId, id, printerType, printer.client_kind ?? null, printer.name, printer.connection_type],
    ...[printer.qz_printer_name ?? null, printer.ip_address ?? null, printer.port ?? null],
  ]
  const { rows } = await sql.query<{ printer: Row<'branch_printers'> }>(
    `with known as (
       select id from branch_printers
       where branch_id = $1 and assigned_terminal_id = $2 and printer_type = $3 and assigned_station_id is null
         and client_kind is not distinct from $4
       order by is_active desc, created_at, id limit 1
     ), changed as (
       update branch_printers p set name = $5, connection_type = $6, qz_printer_name = $7, ip_address = $8, port = $9,
         is_active = true, status = 'online'
       from known where p.id = known.id returning p.*
     ), added as (
       insert into branch_printers (branch_id, assigned_terminal_id, printer_type, client_kind, name, connection_type,
         qz_printer_name, ip_address, port, status, receipt_copies)
       select $1, $2, $3, $4, $5, $6, $7, $8, $9, 'online', coalesce(
         (select receipt_copies from branch_printers
          where branch_id = $1 and printer_type = $3 and is_active
            and (assigned_terminal_id = $2 or assigned_terminal_id is null)
          order by assigned_terminal_id nulls last, name limit 1), 1)
       where not exists (select from known) returning *
     )
     select to_jsonb(found) as printer from (select * from changed union all select * from added) found`,
    values,
  )
  return rows[0]!.printer
}
