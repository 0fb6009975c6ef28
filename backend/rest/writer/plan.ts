import type { Relation } from '../catalogue/catalogue'
import { chooseLink, type Link } from '../catalogue/links'
import { refuse } from '../errors'
import type { Comparison } from '../parser/conditions'
import type { Query, Scope } from '../parser/query'
import type { EmbedItem, SelectItem } from '../parser/selectList'

/** A relation of the request, with its rows' filters and what is embedded in them. */
export interface PlannedNode {
  relation: Relation
  /** Its name in the statement, which no other node shares. */
  alias: string
  items: SelectItem[]
  scope: Scope
  embeds: PlannedEmbed[]
}

export interface PlannedEmbed {
  item: EmbedItem
  link: Link
  node: PlannedNode
}

/** Each embed costs the database a subquery; a page needs a dozen at the most. */
const MAX_EMBEDS = 200

/** Finds every embedded relation of a request in the catalogue, and the filters that belong to it. */
export function planNodes(relation: Relation, query: Query): PlannedNode {
  let count = 0
  function plan(relation: Relation, items: SelectItem[], scope: Scope): PlannedNode {
    const alias = `t${count++}`
    if (count > MAX_EMBEDS) {
      throw refuse(400, { code: 'PGRST100', message: `More than ${MAX_EMBEDS} embedded relations` })
    }
    const unused = new Set(scope.embeds.values())
    const embeds = items
      .filter((item) => item.kind === 'embed')
      .map((item): PlannedEmbed => {
        const link = chooseLink(relation, item.target, item.hint)
        const names = [item.alias ?? item.target, item.target, link.to.name]
        const own = names.map((name) => scope.embeds.get(name)).find((found) => found && unused.has(found))
        if (own) unused.delete(own)
        return { item, link, node: plan(link.to, item.items, own ?? EMPTY) }
      })
    refuseNamesakes(embeds)
    for (const [name, left] of scope.embeds) {
      if (!unused.has(left)) continue
      throw notEmbedded(name)
    }
    return { relation, alias, items, scope, embeds }
  }
  return plan(relation, query.select, query.scope)
}

/** A row has one place for each name: of two lists the reader would get the last. */
function refuseNamesakes(embeds: PlannedEmbed[]): void {
  const names = embeds.map(({ item }) => item.alias ?? item.target)
  const name = names.find((name, at) => names.indexOf(name) < at)
  if (name === undefined) return
  throw refuse(400, {
    code: '42712',
    message: `table name "${name}" specified more than once`,
    hint: `Give each its own name, such as 'other:${name}(...)'.`,
  })
}

export function notEmbedded(name: string) {
  return refuse(400, {
    code: 'PGRST108',
    message: `'${name}' is not an embedded resource in this request`,
    hint: `Verify that '${name}' is included in the 'select' query parameter.`,
  })
}

const EMPTY: Scope = { conditions: [], order: [], offset: 0, embeds: new Map() }

export function embedNamed(node: PlannedNode, name: string): PlannedEmbed | undefined {
  return (
    node.embeds.find(({ item }) => (item.alias ?? item.target) === name) ??
    node.embeds.find(({ item, link }) => item.target === name || link.to.name === name)
  )
}

/** `items=not.is.null` asks whether embedded rows exist; a column of that name goes first. */
export function embedAskedFor(
  node: PlannedNode,
  { path, operator, value }: Comparison,
): PlannedEmbed | undefined {
  if (node.relation.columns.has(path.column)) return undefined
  const embed = path.steps.length === 0 ? embedNamed(node, path.column) : undefined
  if (embed && !(operator === 'is' && value === 'null')) {
    throw refuse(400, {
      code: 'PGRST120',
      message: `Bad operator on the '${path.column}' embedded resource`,
      details: 'Only is null or not is null filters are allowed on embedded resources',
    })
  }
  return embed
}

export function isToOne(link: Link): boolean {
  return link.kind === 'many-to-one' || link.kind === 'one-to-one'
}
