/*
 * Turns the nodes of a plan into pieces of SQL: select lists, conditions, order and limits. An
 * embed becomes a subquery over rows joined to its parent, built by the same methods for the child
 * node, so nesting in the request turns into nesting in the SQL. Names go into the text quoted,
 * while the request's values go out as numbered parameters. One writer serves one statement,
 * because the parameter numbers and the columns read are gathered as the pieces are built. Both
 * are complete only once the last piece is written.
 */
import type { Catalogue } from '../catalogue/catalogue'
import { refuse, UnknownName, unknownColumn } from '../errors'
import type { ColumnPath } from '../parser/columnPath'
import type { Comparison, Condition, Operator } from '../parser/conditions'
import type { OrderTerm } from '../parser/query'
import { embedAskedFor, embedNamed, isToOne, notEmbedded, type PlannedEmbed, type PlannedNode } from './plan'

/** The protocol counts parameters in 16 bits. */
const MAX_PARAMETERS = 65_000

/** Quotes a name that the catalogue knows. */
export function quoteName(name: string): string {
  // A quote inside the name is doubled, so `a"b` becomes `"a""b"` and can't end the identifier
  // early.
  return `"${name.replaceAll('"', '""')}"`
}

/** Builds the pieces of one statement and keeps what travels beside it. */
export class SqlWriter {
  /**
   * Each value's text with its `$` number. A Map keeps the order of insertion, which is also the
   * order of the numbers.
   */
  private readonly numbers = new Map<string, number>()
  /** The columns of each node that the statement reads; '*' stands for all. */
  private readonly read = new Map<PlannedNode, Set<string>>()

  constructor(
    private readonly catalogue: Catalogue,
    /** No reply, and no embedded list in it, is longer. */
    private readonly maxRows: number,
  ) {}

  /**
   * The value at index n - 1 belongs to `$n`. This is a copy, so one taken before the text is
   * finished lacks the values added later.
   */
  get parameters(): string[] {
    return [...this.numbers.keys()]
  }

  /**
   * All parameters travel as text and are cast in the statement: the drivers then never guess a type, and
   * Postgres itself says what is wrong with a value.
   */
  parameter(value: string): string {
    // Equal values share a number: 'a', 'b', 'a' give $1, $2, $1. Setting a known key again leaves
    // its place in the Map alone.
    const number = this.numbers.get(value) ?? this.numbers.size + 1
    if (number > MAX_PARAMETERS) throw refuse(400, { code: 'PGRST100', message: 'Too many values' })
    this.numbers.set(value, number)
    return `$${number}::text`
  }

  /**
   * For a node without reads this is a fresh set that isn't stored; otherwise it is the live set,
   * which grows as more pieces are built.
   */
  columnsRead(node: PlannedNode): Set<string> {
    return this.read.get(node) ?? new Set()
  }

  private noteColumn(node: PlannedNode, column: string): void {
    // Stored again each time, since the first set of a node isn't in the map yet.
    this.read.set(node, this.columnsRead(node).add(column))
  }

  /**
   * References to a node's columns by name are written here, so that each is noted. A change
   * returns only noted columns, and one written past this method would be missing from what the
   * reply reads.
   */
  private column(node: PlannedNode, name: string): string {
    this.noteColumn(node, name)
    return `${node.alias}.${quoteName(name)}`
  }

  private value(node: PlannedNode, path: ColumnPath): { sql: string; type: string } {
    const column = node.relation.columns.get(path.column)
    if (!column) throw unknownColumn(node.relation.name, path.column, node.relation.columns.keys())
    const sql = this.column(node, column.name)
    if (path.steps.length === 0) return { sql, type: column.valueType }
    // Only the last arrow may yield text. Steps 'a' and 0 on column `data`, asked for as text,
    // give `(to_jsonb(t0."data") -> $1::text ->> $2::text::int)`; a number is cast to int so that
    // it picks an array element, not a key.
    const last = path.steps.length - 1
    const steps = path.steps.map((step, index) => {
      const arrow = index === last && path.asText ? '->>' : '->'
      return typeof step === 'number'
        ? ` ${arrow} ${this.parameter(String(step))}::int`
        : ` ${arrow} ${this.parameter(step)}`
    })
    // `to_jsonb` lets the arrows work on arrays and composite columns too. The type goes along
    // because `test` casts the compared value to it.
    return { sql: `(to_jsonb(${sql})${steps.join('')})`, type: path.asText ? 'text' : 'jsonb' }
  }

  /** The select list of a node. `named` spells out `*`, for places that need each column's name. */
  fields(node: PlannedNode, named = false): { name: string; sql: string }[] {
    return node.items.flatMap((item) => {
      if (item.kind === 'all') {
        // CSV headers and spread embeds need a name for each field, which `t0.*` doesn't give.
        if (named)
          return [...node.relation.columns.keys()].map((name) => ({ name, sql: this.column(node, name) }))
        this.noteColumn(node, '*')
        return [{ name: '*', sql: `${node.alias}.*` }]
      }
      if (item.kind === 'column') {
        // Without an alias the last key names the field, and array positions are passed over:
        // column `data` with steps 'a' and 0 is called `a`.
        const { path, alias, cast } = item
        const keys = path.steps.filter((step) => typeof step === 'string')
        const name = alias ?? keys.at(-1) ?? path.column
        // `items(count)` counts rows, unless there is such a column.
        const counts = path.column === 'count' && !node.relation.columns.has('count')
        // The count has to bypass `value`, which would refuse `count` as an unknown column.
        const sql = counts ? 'count(*)' : this.value(node, path).sql
        return [{ name, sql: cast === undefined ? sql : `cast(${sql} as ${this.type(cast)})` }]
      }
      // Found by identity: `planNodes` keeps the very item objects of the select list in its
      // embeds, so the search succeeds for a planned node.
      const embed = node.embeds.find((candidate) => candidate.item === item)!
      return item.spread ? this.spreadFields(node, embed) : this.embedField(node, embed)
    })
  }

  fieldList(node: PlannedNode): string {
    return this.fields(node)
      .map(({ name, sql }) => (name === '*' ? sql : `${sql} as ${quoteName(name)}`))
      .join(', ')
  }

  /**
   * A type can't travel as a parameter, so only what the catalogue holds under the requested name
   * enters the text. `INT4[]` is looked up as `int4` and gets its brackets back afterwards.
   */
  private type(name: string): string {
    const isList = name.endsWith('[]')
    const type = this.catalogue.types.get((isList ? name.slice(0, -2) : name).toLowerCase())
    if (!type) throw new UnknownName(400, { code: '42704', message: `type "${name}" does not exist` })
    return isList ? `${type}[]` : type
  }

  private embedField(parent: PlannedNode, embed: PlannedEmbed): { name: string; sql: string }[] {
    const list = this.fieldList(embed.node)
    // `items!inner()` only filters its parent.
    if (list === '') return []
    const rows = `select ${list} ${this.embeddedRows(parent, embed)}`
    // `json_agg` over no rows is null, hence the empty list. A to-one embed without a row stays
    // null.
    const json = isToOne(embed.link) ? 'row_to_json(r.*)' : `coalesce(json_agg(r.*), '[]')`
    return [{ name: embed.item.alias ?? embed.item.target, sql: `(select ${json} from (${rows}) as r)` }]
  }

  /**
   * Lifts the embed's fields into the parent. Each field gets its own subquery with the same join,
   * order and limit, since a scalar subquery yields a single column.
   */
  private spreadFields(parent: PlannedNode, embed: PlannedEmbed): { name: string; sql: string }[] {
    return this.fields(embed.node, true).map(({ name, sql }) => {
      const rows = `select ${sql} as v ${this.embeddedRows(parent, embed)}`
      if (isToOne(embed.link)) return { name, sql: `(${rows})` }
      return { name, sql: `(select coalesce(json_agg(r.v), '[]') from (${rows}) as r)` }
    })
  }

  private embeddedRows(parent: PlannedNode, embed: PlannedEmbed): string {
    const rows = `${this.joined(parent, embed)}${this.order(embed.node)}`
    // A scalar subquery may not return two rows, so to-one embeds stop at the first; lists get the
    // node's own limit, capped by `maxRows`.
    return isToOne(embed.link) ? `${rows} limit 1` : `${rows}${this.range(embed.node)}`
  }

  /** The embedded rows of one parent row. */
  private joined(parent: PlannedNode, { link, node }: PlannedEmbed): string {
    // Tables are listed with commas and joined in `where`, which lets the conditions refer to the
    // parent row outside the subquery.
    const tables = [`"public".${quoteName(link.to.name)} as ${node.alias}`]
    const equal = (
      pairs: [string, string][],
      left: (name: string) => string,
      right: (name: string) => string,
    ) => pairs.map(([a, b]) => `${left(a)} = ${right(b)}`)
    // Noting the parent's join columns matters after a change: the embed reads them from the
    // returned rows.
    const own = (name: string) => this.column(parent, name)
    const theirs = (name: string) => this.column(node, name)
    let matches: string[]
    // Through a joint table there are two hops, parent to joint and joint to child: `t0."id" =
    // t1_joint."item_id" and t1_joint."tag_id" = t1."id"`. The joint's alias is unique because the
    // child's is, and its columns aren't noted, as it is no node.
    if (link.through) {
      const joint = `${node.alias}_joint`
      const between = (name: string) => `${joint}.${quoteName(name)}`
      tables.push(`"public".${quoteName(link.through.table.name)} as ${joint}`)
      matches = [...equal(link.columns, own, between), ...equal(link.through.columns, between, theirs)]
    } else {
      matches = equal(link.columns, own, theirs)
    }
    return `from ${tables.join(', ')} where ${[...matches, ...this.conditions(node)].join(' and ')}`
  }

  private exists(parent: PlannedNode, embed: PlannedEmbed): string {
    // Postgres accepts an empty select list here. The child's filters and inner joins count, its
    // order and limit don't.
    return `exists (select ${this.joined(parent, embed)})`
  }

  /**
   * Recursive by way of `exists` and `joined`: when an inner embed has an inner embed itself, a
   * row stays only if the whole chain has rows.
   */
  private conditions(node: PlannedNode): string[] {
    return [...this.ownConditions(node), ...this.innerJoins(node)]
  }

  /** The filters that the request puts on the node's own rows. */
  ownConditions(node: PlannedNode): string[] {
    return node.scope.conditions.map((condition) => this.condition(node, condition))
  }

  /** A row without a row to join goes: `items!inner(...)`. */
  innerJoins(node: PlannedNode): string[] {
    return node.embeds.filter(({ item }) => item.inner).map((embed) => this.exists(node, embed))
  }

  private condition(node: PlannedNode, condition: Condition): string {
    if (condition.kind === 'compare') return this.comparison(node, condition)
    // The brackets keep the request's grouping, whatever the precedence of `and` and `or`.
    const parts = condition.parts.map((part) => this.condition(node, part)).join(` ${condition.kind} `)
    return condition.negated ? `not (${parts})` : `(${parts})`
  }

  private comparison(node: PlannedNode, comparison: Comparison): string {
    const embed = embedAskedFor(node, comparison)
    // Asking for null means that no embedded row exists, so the plain form is the one that gets
    // `not`.
    if (embed) return comparison.negated ? this.exists(node, embed) : `not ${this.exists(node, embed)}`
    const { sql, type } = this.value(node, comparison.path)
    const test = this.test(sql, type, comparison)
    // A test on a null value is null, and so is its negation: such a row passes neither `eq.1` nor
    // `not.eq.1`.
    return comparison.negated ? `not (${test})` : test
  }

  private test(sql: string, type: string, { operator, quantifier, language, value }: Comparison): string {
    // The whole list is one parameter, however long. Values 1 and 2 travel as `{"1","2"}`, and an
    // empty list `{}` matches no row.
    if (Array.isArray(value)) return `${sql} = any(${this.parameter(arrayText(value))}::${type}[])`
    // SQL wants a keyword after `is`, not a parameter, so the word is looked up in a fixed table.
    if (operator === 'is') return `${sql} is ${TRUTHS[value.toLowerCase() as keyof typeof TRUTHS]}`
    if (operator in SEARCHES) {
      const config = language === undefined ? '' : `${this.parameter(language)}::regconfig, `
      // A tsvector is already split into words; anything else is split with the same language as
      // the query, or their word stems might not meet.
      const words = type === 'tsvector' ? sql : `to_tsvector(${config}${sql})`
      return `${words} @@ ${SEARCHES[operator as keyof typeof SEARCHES]}(${config}${this.parameter(value)})`
    }
    const isPattern = operator === 'like' || operator === 'ilike'
    // `*` is the request's wildcard: `*an*` becomes `%an%`.
    const text = this.parameter(isPattern ? value.replaceAll('*', '%') : value)
    // A pattern such as `1%` is no valid integer or date, so patterns stay text whatever the
    // column's type.
    const valueType = isPattern || operator === 'match' || operator === 'imatch' ? 'text' : type
    // With a quantifier the value is an array literal, compared by its elements: `like
    // any($1::text::text[])`.
    const right = quantifier ? `${quantifier}(${text}::${valueType}[])` : `${text}::${valueType}`
    return `${sql} ${SYMBOLS[operator as keyof typeof SYMBOLS]} ${right}`
  }

  /** ` order by ...`, or nothing. */
  order(node: PlannedNode): string {
    const terms = node.scope.order.map((term) => {
      const direction = term.descending ? ' desc' : ''
      // Left out, Postgres puts nulls last when ascending and first when descending.
      const nulls = term.nulls ? ` nulls ${term.nulls}` : ''
      return `${this.orderValue(node, term)}${direction}${nulls}`
    })
    return terms.length > 0 ? ` order by ${terms.join(', ')}` : ''
  }

  private orderValue(node: PlannedNode, { embed: name, path }: OrderTerm): string {
    if (name === undefined) return this.value(node, path).sql
    const embed = embedNamed(node, name)
    if (!embed) throw notEmbedded(name)
    // Sorting needs one value for each parent row, which a list of embedded rows can't give.
    if (!isToOne(embed.link)) {
      throw refuse(400, {
        code: 'PGRST118',
        message: `A related order on '${name}' is not possible`,
        details: `'${node.relation.name}' and '${name}' do not form a many-to-one or one-to-one relationship`,
      })
    }
    // The embed's own filters apply here as well, so a parent whose embedded row is filtered out
    // sorts as null.
    return `(select ${this.value(embed.node, path).sql} ${this.joined(node, embed)} limit 1)`
  }

  /** How many rows of the node the reply may hold. */
  limitOf(node: PlannedNode): number {
    // With `maxRows` 1000, a limit of 5000 becomes 1000, none at all becomes 1000, and 0 stays 0.
    return Math.min(node.scope.limit ?? this.maxRows, this.maxRows)
  }

  range(node: PlannedNode): string {
    const { offset } = node.scope
    const start = offset > 0 ? ` offset ${this.parameter(String(offset))}::bigint` : ''
    return ` limit ${this.parameter(String(this.limitOf(node)))}::bigint${start}`
  }
}

/**
 * Keys are in lower case because `test` lowers the value before the lookup.
 */
const TRUTHS = { null: 'null', not_null: 'not null', true: 'true', false: 'false', unknown: 'unknown' }

const SEARCHES = {
  fts: 'to_tsquery',
  plfts: 'plainto_tsquery',
  phfts: 'phraseto_tsquery',
  wfts: 'websearch_to_tsquery',
} satisfies Partial<Record<Operator, string>>

/**
 * `satisfies` demands a symbol for each operator that `test` doesn't handle earlier, so a new
 * operator won't compile until it has one.
 */
const SYMBOLS = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
  match: '~',
  imatch: '~*',
  isdistinct: 'is distinct from',
  cs: '@>',
  cd: '<@',
  ov: '&&',
  sl: '<<',
  sr: '>>',
  nxr: '&<',
  nxl: '&>',
  adj: '-|-',
} satisfies Record<Exclude<Operator, 'is' | 'in' | keyof typeof SEARCHES>, string>

/**
 * Writes a Postgres array literal. Quotes keep commas, braces and the word NULL inside a value
 * from being read as syntax; `a"b` becomes `{"a\"b"}`.
 */
function arrayText(values: string[]): string {
  return `{${values.map((value) => `"${value.replace(/["\\]/g, '\\$&')}"`).join(',')}}`
}
