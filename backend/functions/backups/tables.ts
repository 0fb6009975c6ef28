import { type AccessEntry, type BackupRule, readAccessList } from '../../access/list'
import type { Sql } from '../../db/database'

/** A table as a backup sees it: what of it is kept, and whose each row is. */
export interface SavedTable {
  name: string
  /** With its schema. */
  home: string
  rule: BackupRule
  columns: string[]
  /** Columns that are in no file: secrets, and what follows from others. */
  left: string[]
  /** The primary key's columns and their types. */
  key: { name: string; type: string }[]
}

/**
 * What the server keeps for a company beside the tables that pages read. The others of that schema hold secrets, what waits,
 * or what follows from the rest.
 */
const INTERNAL: readonly (readonly [table: string, path: string, kind: BackupRule['kind']])[] = [
  ['app_menu', 'branch_id>branches.customer_id', 'setup'],
  ['app_redemptions', 'customer_id&branch_id', 'records'],
  ['community_posts', 'customer_id', 'records'],
  ['depreciation_shares', 'run_id>depreciation_runs.book_id>accounting_books.customer_id', 'records'],
  ['member_consents', 'patron_id>patrons.customer_id', 'records'],
  ['refund_credits', 'refund_id>refunds.branch_id>branches.customer_id', 'records'],
  ['returned_redemptions', 'refund_voucher_id>refund_vouchers.tenant_id', 'records'],
  ['settlement_settings', 'customer_id', 'records'],
  ['settlement_statements', 'customer_id', 'records'],
  ['voided_payouts', 'branch_id>branches.customer_id', 'records'],
]

interface Found extends Omit<SavedTable, 'rule' | 'left'> {
  derived: string[]
  /** With whom a row goes. */
  owners: { column: string; parent: string }[]
}

type Saved = Pick<AccessEntry, 'paths'> & { name: string; backup: BackupRule }

const SAVED: readonly Saved[] = [
  ...readAccessList().flatMap(({ table: name, paths, backup }) => (backup ? [{ name, paths, backup }] : [])),
  ...INTERNAL.map(([name, path, kind]) => ({
    name,
    paths: [path],
    backup: { kind, withheld: [], kept: [] },
  })),
]

/** Tables of the platform itself, and rows that all companies share. */
const SHARED = ['public', 'platform']

/** Where somebody is at home says nothing of what he does elsewhere. */
const WHOLE_COMPANY = ['branches', 'fin_customers', 'patrons', 'profiles']

export interface Catalogue {
  /** Those whose rows go into a file. */
  saved: SavedTable[]
  /** Which rows of a table are this company's, or with null the platform's own; undefined when it has none there. */
  rowsOf(table: string, company: Company | null): string | undefined
  /** SQL that lists the stores to which a row `saved` of this table leads. */
  storesOf(table: string): string
  /** SQL for the terminal that a row `saved` names itself, or that what it hangs on names. */
  terminalOf(table: string): string
}

/** The ends of most paths, so that no row has to be followed to its company. */
export interface Company {
  id: string
  branches: string[]
  books: string[]
}

/** What a document moved is settled again where it lacks, and of nothing that was moved is the document missing. */
const BEFORE_DOCUMENTS = ['journal_entries', 'journal_lines', 'stock_movements']

/**
 * The shop goes on while its rows are read. So a row is read before those that go with it: what is in the file is whole, and what
 * came later names somebody who isn't there.
 */
function inOrder(tables: Found[]): Found[] {
  const left = new Map(tables.map((table) => [table.name, table]))
  const order: Found[] = []
  const take = (name: string) => {
    const table = left.get(name)
    if (!table) return
    left.delete(name)
    if (!BEFORE_DOCUMENTS.includes(name))
      for (const { parent } of table.owners) take(parent.replace(/^\w+\./, ''))
    order.push(table)
  }
  for (const name of BEFORE_DOCUMENTS) take(name)
  for (const { name } of tables) take(name)
  return order
}

const listed = (ids: string[]) => `any('{${ids.join(',')}}'::uuid[])`

export async function readCatalogue(sql: Sql): Promise<Catalogue> {
  const { rows } = await sql.query<Found>(
    `select c.relname as name, n.nspname || '.' || c.relname as home,
       (select json_agg(attname order by attnum) from pg_attribute
         where attrelid = c.oid and attnum > 0 and not attisdropped and attgenerated = '') as columns,
       (select coalesce(json_agg(json_build_object('column', attname, 'parent', confrelid::regclass::text)), '[]')
         from pg_constraint join pg_attribute on attrelid = conrelid and attnum = conkey[1]
         where conrelid = c.oid and contype = 'f' and confdeltype = 'c') as owners,
       array(select attname::text from pg_attribute where attrelid = c.oid and attnum > 0 and attgenerated <> '') as derived,
       (select coalesce(json_agg(json_build_object('name', attname, 'type', format_type(atttypid, null))
           order by array_position(indkey::smallint[], attnum)), '[]')
         from pg_index join pg_attribute on attrelid = indrelid and attnum = any (indkey)
         where indrelid = c.oid and indisprimary) as key
     from pg_class c join pg_namespace n on n.oid = relnamespace
     where relkind = 'r' and nspname in ('public', 'access', 'internal') order by relname`,
  )
  const found = new Map(rows.map((row) => [row.name, row]))
  const saved = new Map(SAVED.map((table) => [table.name, table]))
  const homeOf = (table: string) => found.get(table)!.home

  function leads(column: string, rest: string, company: Company): string {
    if (rest === '' || rest.startsWith('=branches.customer_id')) return `${column} = '${company.id}'`
    if (rest === '>branches.customer_id') return `${column} = ${listed(company.branches)}`
    if (rest === '>accounting_books.customer_id') return `${column} = ${listed(company.books)}`
    const [, parent, parentColumn, child, childKey, childColumn, further = ''] =
      /^(?:>(\w+)\.(\w+)|=(\w+)\.(\w+)>(\w+))(.*)$/.exec(rest)!
    return parent
      ? `${column} in (select id from ${homeOf(parent)} where ${leads(parentColumn!, further, company)})`
      : `${column} in (select ${childKey} from ${homeOf(child!)} where ${leads(childColumn!, further, company)})`
  }

  /** Each way without those that end at a person: `column`, the branch beside it, and how it goes on. */
  const waysOf = (table: string) =>
    (saved.get(table)?.paths ?? [])
      .filter((path) => !/=(self|report)$/.test(path) && !SHARED.includes(path))
      .map((path) => {
        const [, column = '', branch, orNull, rest = ''] =
          /^(\w+)(?:&(\w+))?( or null)?(.*)$/.exec(path) ?? []
        return { column, branch, isShared: Boolean(orNull), rest }
      })

  /** What a row says by a column of its own, or else what it hangs on; one expression for each way. */
  function said(table: string, row: string, own: (table: string) => string[], depth = 0): string[] {
    const columns = own(table)
    if (columns.length > 0) return columns.map((column) => `${row}.${column}`)
    const value = (column: string, parent: string, parents: string) =>
      said(parent, parents, own, depth + 1).map(
        (found) =>
          `(select ${found} from ${homeOf(parent)} ${parents} where ${parents}.id = ${row}.${column})`,
      )
    const ways = waysOf(table).flatMap(({ column, rest }) => {
      const parent = /^>(\w+)\./.exec(rest)?.[1]
      if (!parent || parent === 'branches' || parent === 'accounting_books') return []
      return value(column, parent, `p${depth}`)
    })
    if (ways.length > 0) return ways
    return found.get(table)!.owners.flatMap(({ column, parent }) => {
      const name = parent.replace(/^\w+\./, '')
      return WHOLE_COMPANY.includes(name) || own(name).length === 0 ? [] : value(column, name, `p${depth}`)
    })
  }

  const columnsWithStore = (table: string) => {
    if (table === 'branches') return ['id']
    const columns = waysOf(table).flatMap(({ column, branch, rest }) =>
      rest === '>branches.customer_id' ? [column] : branch ? [branch] : [],
    )
    if (found.get(table)!.columns.includes('branch_id')) columns.push('branch_id')
    return [...new Set(columns)]
  }
  const columnsWithTerminal = (table: string) =>
    table === 'terminals' ? ['id'] : found.get(table)!.columns.includes('terminal_id') ? ['terminal_id'] : []

  return {
    saved: inOrder([...found.values()]).flatMap(({ name, home, key, derived, columns }) => {
      const rule = saved.get(name)?.backup
      if (!rule || rule.kind === 'never') return []
      return [
        {
          name,
          home,
          key,
          columns: columns.filter((column) => !rule.withheld.includes(column)),
          left: [...rule.withheld, ...derived],
          rule,
        },
      ]
    }),
    rowsOf(table, company) {
      const isShared = SHARED.includes(saved.get(table)!.paths[0]!)
      if (!company) {
        if (isShared) return 'true'
        return waysOf(table)
          .find((way) => way.isShared)
          ?.column.concat(' is null')
      }
      if (isShared) return undefined
      const ways = waysOf(table).map(({ column, rest }) => leads(column, rest, company))
      return ways.length > 0 ? ways.join(' or ') : undefined
    },
    storesOf: (table) => `array[${said(table, 'saved', columnsWithStore).join(', ')}]::uuid[]`,
    terminalOf: (table) =>
      `coalesce(${[...said(table, 'saved', columnsWithTerminal), 'null'].join(', ')})::uuid`,
  }
}
