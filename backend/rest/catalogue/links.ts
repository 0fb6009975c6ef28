import { closest, refuse, UnknownName } from '../errors'
import { type ColumnRef, nameOf } from '../viewColumns'
import type { ForeignKey, Relation } from './catalogue'

/** A way from the rows of one relation to those of another. */
export interface Link {
  kind: 'many-to-one' | 'one-to-one' | 'one-to-many' | 'many-to-many'
  /** The foreign key's name; of a link through a join table, that table's. */
  name: string
  from: Relation
  to: Relation
  /** Pairs of equal columns: of `from` and `to`, or of `from` and the join table. */
  columns: [string, string][]
  through?: { table: Relation; columns: [string, string][]; keys: [string, string] }
  /** Whether `from` holds the foreign key. */
  holdsKey: boolean
}

/** Fills `links` of all relations from the foreign keys of the tables that they show. */
export function linkRelations(sources: Map<Relation, Map<string, ColumnRef>>, keys: ForeignKey[]): void {
  const showing = new Map<string, Set<Relation>>()
  for (const [relation, columns] of sources) {
    for (const { relation: table } of columns.values()) {
      showing.set(table, (showing.get(table) ?? new Set()).add(relation))
    }
  }
  const shown = (end: { relation: string; columns: number[] }) =>
    [...(showing.get(end.relation) ?? [])].flatMap((relation) => {
      const names = end.columns.map((column) =>
        nameOf(sources.get(relation)!, { relation: end.relation, column }),
      )
      return names.every((name) => name !== undefined) ? [{ relation, names }] : []
    })

  for (const key of keys) {
    for (const holder of shown(key.from)) {
      for (const target of shown(key.to)) {
        const pairs = holder.names.map((name, index): [string, string] => [name, target.names[index]!])
        holder.relation.links.push({
          kind: key.from.unique ? 'one-to-one' : 'many-to-one',
          name: key.name,
          from: holder.relation,
          to: target.relation,
          columns: pairs,
          holdsKey: true,
        })
        target.relation.links.push({
          kind: key.from.unique ? 'one-to-one' : 'one-to-many',
          name: key.name,
          from: target.relation,
          to: holder.relation,
          columns: pairs.map(([a, b]) => [b, a]),
          holdsKey: false,
        })
      }
    }
  }
  for (const relation of sources.keys()) if (!relation.isView) linkThrough(relation)
}

/** Only a table whose primary key holds both foreign keys joins two others; any other is a list of its own. */
function linkThrough(table: Relation): void {
  const keys = table.links.filter(
    (link) => link.holdsKey && link.columns.every(([column]) => table.primaryKey.includes(column)),
  )
  for (const near of keys) {
    for (const far of keys) {
      if (near.name === far.name) continue
      near.to.links.push({
        kind: 'many-to-many',
        name: table.name,
        from: near.to,
        to: far.to,
        columns: near.columns.map(([a, b]) => [b, a]),
        through: { table, columns: far.columns, keys: [near.name, far.name] },
        holdsKey: false,
      })
    }
  }
}

/** The link that `target`, or `target!hint`, names in a select list of `from`. */
export function chooseLink(from: Relation, target: string, hint: string | undefined): Link {
  const named = from.links.filter(
    (link) => link.to.name === target && (hint === undefined || isHintOf(hint, link)),
  )
  const found =
    named.length > 0 || hint !== undefined ? named : from.links.filter((link) => isKey(target, link))
  if (found.length === 1) return found[0]!
  if (found.length === 0) throw noLink(from, target, hint)
  const [first, second] = found
  // A key from a table to itself leads both ways: by the table's name down to the many, by the column's up.
  if (found.length === 2 && first!.from === first!.to && first!.name === second!.name) {
    return found.find((link) => !link.holdsKey)!
  }
  throw severalLinks(from, target, found)
}

function isHintOf(hint: string, link: Link): boolean {
  if (link.name === hint || link.through?.keys.includes(hint)) return true
  return !link.through && link.columns.length === 1 && link.columns[0]!.includes(hint)
}

/** Views are left out here, or a view of the target would make each key's name ambiguous. */
function isKey(name: string, link: Link): boolean {
  if (link.to.isView || link.through) return false
  return link.name === name || (link.holdsKey && link.columns.length === 1 && link.columns[0]![0] === name)
}

function noLink(from: Relation, target: string, hint: string | undefined): UnknownName {
  const near = closest(target, new Set(from.links.map((link) => link.to.name)))
  const using = hint === undefined ? '' : ` using the hint '${hint}'`
  return new UnknownName(400, {
    code: 'PGRST200',
    message: `Could not find a relationship between '${from.name}' and '${target}' in the schema cache`,
    details: `Searched for a foreign key relationship between '${from.name}' and '${target}'${using} in the schema 'public', but no matches were found.`,
    hint: near && near !== target ? `Perhaps you meant '${near}' instead of '${target}'.` : null,
  })
}

function severalLinks(from: Relation, target: string, links: Link[]) {
  const choices = links.map((link) => `'${link.to.name}!${link.name}'`).join(', ')
  return refuse(300, {
    code: 'PGRST201',
    message: `Could not embed because more than one relationship was found for '${from.name}' and '${target}'`,
    details: links.map((link) => ({
      cardinality: link.kind,
      embedding: `${from.name} with ${link.to.name}`,
      relationship: describe(link),
    })),
    hint: `Try changing '${target}' to one of the following: ${choices}. Find the desired relationship in the 'details' key.`,
  })
}

function describe(link: Link): string {
  const left = link.columns.map(([column]) => column).join(', ')
  const right = link.columns.map(([, column]) => column).join(', ')
  if (link.through) {
    const far = link.through.columns.map(([column]) => column).join(', ')
    return `${link.name} using ${link.through.keys[0]}(${right}) and ${link.through.keys[1]}(${far})`
  }
  return `${link.name} using ${link.from.name}(${left}) and ${link.to.name}(${right})`
}
