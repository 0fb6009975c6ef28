import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * How `access.tsv` is read. Its four columns of rights name groups of people; `server` is nobody, for procedures,
 * triggers and server functions pass these rules. The platform's `operator` may do everything, named or not,
 * unless a cell says what exactly.
 * - `anon`: whoever asks; `member`: staff of the company and, where a row belongs to a branch, of that branch
 * - `manager`: members with such a role; `office`: managers who work for the whole company
 * - `admin`: administrators of the branch that a row belongs to, or of the whole company where it belongs to none
 * - `self`: the person whom the row is about; `report`: the one whom that person reports to
 * - `arriving`: the person himself also while he still owes the code of his second factor, which shuts all others out
 *
 * A path leads from a row to its company: `customer_id` holds it, `sale_id>sales.branch_id` goes on with the
 * sale's branch, `id=user_assignments.user_id>customer_id` with the assignments that name this id. After `&`
 * stands the branch of rows that may have one, ` or null` lets all read what belongs to no company, and
 * `=self` or `=report` ends at a person. `>accounting_books.customer_id` leads to books that the caller keeps, which takes
 * the right at each of their stores (`access.books`). `>hr_employees.tenant_id` leads only from employees whose papers are the
 * caller's to see or to change (`access.employees_seen`). `public` and `platform` tables belong to no company, and a `view` reads
 * with the rights that its tables give.
 *
 * One group is written `level[permissions](columns){condition}`:
 * `manager[manage_users]` also lets in whoever holds that permission, `member(status,notes)` gives only
 * these columns, `member(-phone)` all but this one, and `member{is_active}` only the rows that meet it.
 * `member(-$pay)` withholds a group of columns that `columnGroups.tsv` names. Where some may not read all columns of a table,
 * each of them has to be in a group there: a new one would else be open to everybody who sees the row.
 *
 * The column `backup` says what a restore does with the table's rows. What was set up is overwritten (`setup`), of `records`
 * only what is missing comes back, and `never` holds what a restore must not bring back, such as rights and secrets: that isn't
 * in the file either. `(-waiter_code)` keeps a column out of the file, `(+status)` leaves it as it is in a row that still exists.
 */
export interface Grantee {
  level: (typeof LEVELS)[number]
  permissions: string[]
  columns: string[] | null
  withheld: string[]
  condition: string | null
}

export const COMMANDS = ['select', 'insert', 'update', 'delete'] as const
export type Command = (typeof COMMANDS)[number]

export interface BackupRule {
  kind: 'setup' | 'records' | 'never'
  /** Columns that are in no file. */
  withheld: string[]
  /** Columns that go on while the rest is set back. */
  kept: string[]
}

/** Of one table, by their names. */
type ColumnGroups = ReadonlyMap<string, readonly string[]>

export interface AccessEntry extends Record<Command, Grantee[]> {
  table: string
  /** How a row finds its company, branch or person; several ways are separated by commas. */
  paths: string[]
  groups: ColumnGroups
  /** Null for views, which hold nothing of their own. */
  backup: BackupRule | null
}

const LEVELS = [
  'anon',
  'member',
  'manager',
  'office',
  'admin',
  'self',
  'report',
  'arriving',
  'operator',
] as const
const GRANTEE = /([a-z]+)(?:\[([^\]]*)\])?(?:\(([^)]*)\))?(?:\{([^}]*)\})?/g

const linesOf = (file: string) => readFileSync(file, 'utf8').trimEnd().split('\n').slice(1)

function readColumnGroups(): Map<string, Map<string, readonly string[]>> {
  const tables = new Map<string, Map<string, readonly string[]>>()
  for (const line of linesOf(join(import.meta.dirname, 'columnGroups.tsv'))) {
    const [table = '', group = '', columns = ''] = line.split('\t')
    tables.set(table, (tables.get(table) ?? new Map()).set(group, columns.split(',')))
  }
  return tables
}

/** Puts the columns of a group in the place of its name. */
const written = (cell: string, groups: ColumnGroups, where: string) =>
  cell.replace(/([-+]?)\$(\w+)/g, (_, sign: string, group: string) => {
    const columns = groups.get(group)
    if (!columns) throw new Error(`${where}: columnGroups.tsv has no "${group}"`)
    return columns.map((column) => sign + column).join(',')
  })

function readCell(cell: string, where: string): Grantee[] {
  return [...cell.matchAll(GRANTEE)].flatMap(([, level = '', permissions, columns, condition]) => {
    if (level === 'server') return []
    const known = LEVELS.find((name) => name === level)
    if (!known) throw new Error(`${where}: "${level}" is no level of access`)
    const names = columns?.split(',') ?? []
    const withheld = names.filter((name) => name.startsWith('-')).map((name) => name.slice(1))
    return {
      level: known,
      permissions: permissions?.split(',') ?? [],
      columns: names.length > withheld.length ? names.filter((name) => !name.startsWith('-')) : null,
      withheld,
      condition: condition ?? null,
    }
  })
}

function readBackupRule(cell = ''): BackupRule | null {
  const [, kind, columns = ''] = /^(setup|records|never)(?:\(([^)]*)\))?$/.exec(cell) ?? []
  const marked = (sign: string) =>
    columns
      .split(',')
      .filter((name) => name.startsWith(sign))
      .map((name) => name.slice(1))
  return kind ? { kind: kind as BackupRule['kind'], withheld: marked('-'), kept: marked('+') } : null
}

export function readAccessList(file = join(import.meta.dirname, '../access.tsv')): AccessEntry[] {
  const known = readColumnGroups()
  return linesOf(file).map((line) => {
    const [table = '', path = '', ...texts] = line.split('\t')
    const groups: ColumnGroups = known.get(table) ?? new Map()
    const cells = texts.slice(0, 5).map((cell) => written(cell, groups, `access.tsv, ${table}`))
    const entry = { table, paths: path.split(', '), groups, backup: readBackupRule(cells[4]) } as AccessEntry
    for (const [at, command] of COMMANDS.entries()) {
      entry[command] = readCell(cells[at] ?? '', `access.tsv, ${table}, ${command}`)
    }
    return entry
  })
}
