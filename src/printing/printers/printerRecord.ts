/*
 * Describes a branch's printer as the settings edit it: the queries that fill the lists, the
 * choices and labels for its columns, the rules a form must meet, and the step that turns form
 * changes into columns. Stored values may use other words than the choices do, so choices, labels
 * and checks go through the same helpers that recognise those words. Saving runs from the form's
 * change through printerColumns, which settles the address columns and the copies, to saveRow.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { saveRow, type Update } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { type BranchPrinter, isSlipPrinter } from '../branchPrinters'
import { connectionOf, type PrinterConnection } from '../connection'

/** The first word of the queries that show a branch's printers. */
export const PRINTERS = 'branch-printers'

export const printersOf = (branchId: string) => ({
  queryKey: [PRINTERS, branchId],
  // Names can repeat, so the id breaks ties. Without a fixed order, a row could turn up on two
  // pages or on none.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('branch_printers')
        .select()
        .eq('branch_id', branchId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

/**
 * Only active stations are offered. A failed request throws, so the query ends in an error rather
 * than in an empty list.
 */
export const stationsOf = (branchId: string) => ({
  queryKey: ['kitchen-stations', branchId, 'printers'],
  queryFn: async () => {
    const { data } = await backendClient
      .from('kitchen_stations')
      .select('id, name')
      .eq('branch_id', branchId)
      .eq('is_active', true)
      .order('name')
      .throwOnError()
    return data.map(({ id, name }) => ({ value: id, label: name }))
  },
})

/**
 * Works like stationsOf, with the terminal's code as its label.
 */
export const terminalsOf = (branchId: string) => ({
  queryKey: ['branch-terminals', branchId, 'printers'],
  queryFn: async () => {
    const { data } = await backendClient
      .from('terminals')
      .select('id, terminal_code')
      .eq('branch_id', branchId)
      .eq('is_active', true)
      .order('terminal_code')
      .throwOnError()
    return data.map(({ id, terminal_code }) => ({ value: id, label: terminal_code }))
  },
})

type Choice = { value: string; label: string }

const PRINTER_TYPES: Choice[] = [
  { value: 'thermal_slip', label: 'Thermal Slip (Receipt)' },
  { value: 'kitchen', label: 'Kitchen Printer' },
  { value: 'a4_report', label: 'A4 Report Printer' },
  { value: 'label', label: 'Label Printer' },
]

/**
 * The narrower type lets the compiler reject a value that isn't a PrinterConnection.
 */
const CONNECTIONS: (Choice & { value: PrinterConnection })[] = [
  { value: 'browser', label: 'Browser (System Printers)' },
  { value: 'usb', label: 'USB' },
  { value: 'network_ip', label: 'Network (IP)' },
  { value: 'bluetooth', label: 'Bluetooth' },
  { value: 'qz_tray', label: 'QZ Tray (Local Agent)' },
]

const GENERIC = 'Generic ESC/POS'

const MODELS: Choice[] = [
  'Epson T20III',
  'Epson TM-T88VI',
  'Epson TM-T82III',
  'Epson TM-m30II',
  'Star TSP143IV',
  'Star mC-Print3',
  'Bixolon SRP-350plusV',
  GENERIC,
].map((model) => ({ value: model, label: model }))

/** Slips of the bar go there. The page offers it no more, and older printers still have it. */
const BAR: Choice = { value: 'bar', label: 'Bar Printer' }

/**
 * The choices, with the stored value among them under the word that it has in the row: a form that renamed it would
 * save a change that nobody made.
 */
function withStored(
  choices: Choice[],
  stored: string | null | undefined,
  isSame: (choice: string) => boolean = () => false,
): Choice[] {
  // Nothing stored, or a value already offered, leaves the list as it is.
  if (!stored || choices.some(({ value }) => value === stored)) return choices
  // With "network" stored, the choice "network_ip" takes "network" as its value and keeps the
  // label "Network (IP)". The select then shows it as chosen, and the row keeps its word.
  const renamed = choices.map((choice) => (isSame(choice.value) ? { ...choice, value: stored } : choice))
  const isKnown = renamed.some(({ value }) => value === stored)
  // A value that no choice stands for is added at the end, labelled with itself.
  return isKnown ? renamed : [...choices, { value: stored, label: stored }]
}

/**
 * The bar is handled first, so it gets its proper label instead of its raw value.
 */
export const typeChoices = (stored?: string | null) =>
  stored === BAR.value
    ? [...PRINTER_TYPES, BAR]
    : withStored(
        PRINTER_TYPES,
        stored,
        (type) => type === 'thermal_slip' && isSlipPrinter({ printer_type: stored ?? null }),
      )

export const connectionChoices = (stored?: string | null) =>
  withStored(CONNECTIONS, stored, (connection) => connection === connectionOf({ connection_type: stored }))

export const modelChoices = (stored?: string | null) => withStored(MODELS, stored)

/**
 * The choices passed in already include the stored value, so the dash is left for rows that have
 * none.
 */
const labelOf = (choices: Choice[], stored: string | null) =>
  choices.find(({ value }) => value === stored)?.label ?? '—'

export const typeLabel = ({ printer_type: type }: BranchPrinter) => labelOf(typeChoices(type), type)

export const connectionLabel = ({ connection_type: connection }: BranchPrinter) =>
  labelOf(connectionChoices(connection), connection)

/** What a computer's own system prints on, by the name that it has there. */
const NAMED_BY_SYSTEM: readonly (PrinterConnection | null)[] = ['qz_tray', 'usb', 'bluetooth']

type WithConnection = { connection_type: string | null }
export const isNetworkPrinter = (printer: WithConnection) => connectionOf(printer) === 'network_ip'
/**
 * Goes by what connectionOf makes of the stored word, not by the word itself.
 */
export const hasSystemName = (printer: WithConnection) => NAMED_BY_SYSTEM.includes(connectionOf(printer))

export const MAX_COPIES = 5
const DEFAULT_PORT = 9100
const MAX_PORT = 65_535

/**
 * An emptied port or number of copies passes as null, and printerColumns puts in the default. The
 * address is trimmed before it is checked, so blanks alone don't satisfy a network printer. For
 * other connections it may be empty.
 */
export const printerSchema = z
  .object({
    name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
    printer_type: z.string(),
    connection_type: z.string(),
    model: z.string(),
    ip_address: z.string().check(z.trim()),
    port: z.nullable(z.number().check(z.gte(1, 'From 1 to 65535'), z.lte(MAX_PORT, 'From 1 to 65535'))),
    qz_printer_name: z.string(),
    assigned_station_id: z.string(),
    assigned_terminal_id: z.string(),
    receipt_copies: z.nullable(
      z.number().check(z.gte(1, 'At least 1'), z.lte(MAX_COPIES, `${MAX_COPIES} at most`)),
    ),
    is_active: z.boolean(),
  })
  .check(
    z.refine((printer) => !isNetworkPrinter(printer) || printer.ip_address !== '', {
      path: ['ip_address'],
      message: 'Enter its address',
    }),
  )

type PrinterValues = z.output<typeof printerSchema>
type PrinterChanges = Update<'branch_printers'>

/**
 * Starting values for a new printer. They lack the name, which the schema insists on.
 */
export const NEW_PRINTER = {
  printer_type: 'thermal_slip',
  connection_type: 'qz_tray',
  port: DEFAULT_PORT,
  model: GENERIC,
  receipt_copies: 1,
  is_active: true,
}

/** How a printer is reached that says nothing of it. */
const NO_WAY = { ip_address: null, port: DEFAULT_PORT, qz_printer_name: null, usb_vendor_id: null }

/**
 * The columns to write. What was typed into a field that isn't shown any more doesn't count, and another connection
 * forgets how the printer was reached before. While it stays the same, so does what other pages have stored for it, such
 * as the target of an Android terminal.
 */
export function printerColumns({ values, changes, isNew }: RecordChange<PrinterValues>): PrinterChanges {
  // These columns are taken out of the changes because each is written back only under the
  // conditions below. The others pass through untouched.
  const { ip_address, port, qz_printer_name, receipt_copies, ...columns } = changes
  const typed = { ip_address, port, qz_printer_name }
  // Choosing another word for the connection counts as a move, even if only that column changed.
  const isMoved = isNew || 'connection_type' in changes
  const fields = isNetworkPrinter(values)
    ? (['ip_address', 'port'] as const)
    : hasSystemName(values)
      ? (['qz_printer_name'] as const)
      : []
  // After a move every field of the new way is written, changed or not. Otherwise only those that
  // were edited are, which leaves the other columns of the row alone.
  const written = fields.filter((field) => isMoved || typed[field] !== undefined)
  // The order matters: the reset comes first and the fields in use overwrite it. Moving to the
  // network with an address typed and the port emptied writes that address, port 9100, and null
  // for the system name and the USB vendor. Copies are settled again when the type changes, so a
  // receipt printer with 3 that becomes a kitchen printer is saved with 1.
  return {
    ...columns,
    ...(isMoved && NO_WAY),
    ...Object.fromEntries(written.map((field) => [field, values[field] || NO_WAY[field]])),
    ...(('receipt_copies' in changes || 'printer_type' in changes) && {
      receipt_copies: isSlipPrinter(values) ? (values.receipt_copies ?? 1) : 1,
    }),
  }
}

/**
 * Takes the branch first, so that a form can be given the resulting function as its save. Only the
 * changes are replaced; the rest of the form's record goes on to saveRow as it came.
 */
export const savePrinter = (branchId: string) => (change: RecordChange<PrinterValues>) =>
  saveRow('branch_printers', { branch_id: branchId })({ ...change, changes: printerColumns(change) })
