import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * How `access.tsv` is read. Its four columns of rights name groups of people; `server` is nobody, for procedures,
 * triggers and server functions pass these rules. The platform's `operator` may do everything, named or not,
 * unless a cell says what exactly.
 * - `anon`: whoever asks; `member`: staff of the company and, where a row belongs to a branch, of that branch
 * - `manager` and `admin`: members with such a role
 * - `self`: the person whom the row is about; `report`: the one whom that person reports to
 *
 * A path leads from a row to its company: `customer_id` holds it, `sale_id>sales.branch_id` goes on with the
 * sale's branch, `id=user_assignments.user_id>customer_id` with the assignments that name this id. After `&`
 * stands the branch of rows that may have one, ` or null` lets all read what belongs to no company, and
 * `=self` or `=report` ends at a person. `public` and `platform` tables belong to no company, and a `view` reads
 * with the rights that its tables give.
 *
 * One group is written `level[permissions](columns){condition}`:
 * `manager[manage_users]` also lets in whoever holds that permission, `member(status,notes)` gives only
 * these columns, `member(-phone)` all but this one, and `member{is_active}` only the rows that meet it.
 */
export interface Grantee {
  level: 'anon' | 'member' | 'manager' | 'admin' | 'self' | 'report' | 'operator'
  permissions: string[]
  columns: string[] | null
  withheld: string[]
  condition: string | null
}

export const COMMANDS = ['select', 'insert', 'update', 'delete'] as const
export type Command = (typeof COMMANDS)[number]

export interface AccessEntry extends Record<Command, Grantee[]> {
  table: string
  /** How a row finds its company, branch or person; several ways are separated by commas. */
  paths: string[]
}

const GRANTEE = /([a-z]+)(?:\[([^\]]*)\])?(?:\(([^)]*)\))?(?:\{([^}]*)\})?/g
const LEVELS = ['anon', 'member', 'manager', 'admin', 'self', 'report', 'operator']

function readCell(cell: string, where: string): Grantee[] {
  return [...cell.matchAll(GRANTEE)].flatMap(([, level = '', permissions, columns, condition]) => {
    if (level === 'server') return []
    if (!LEVELS.includes(level)) throw new Error(`${where}: "${level}" is no level of access`)
    const names = columns?.split(',') ?? []
    const withheld = names.filter((name) => name.startsWith('-')).map((name) => name.slice(1))
    return {
      level: level as Grantee['level'],
      permissions: permissions?.split(',') ?? [],
      columns: names.length > withheld.length ? names.filter((name) => !name.startsWith('-')) : null,
      withheld,
      condition: condition ?? null,
    }
  })
}

export function readAccessList(file = join(import.meta.dirname, '../access.tsv')): AccessEntry[] {
  const [, ...lines] = readFileSync(file, 'utf8').trimEnd().split('\n')
  return lines.map((line) => {
    const [table = '', path = '', ...cells] = line.split('\t')
    const entry = { table, paths: path.split(', ') } as AccessEntry
    for (const [at, command] of COMMANDS.entries()) {
      entry[command] = readCell(cells[at] ?? '', `access.tsv, ${table}, ${command}`)
    }
    return entry
  })
}
