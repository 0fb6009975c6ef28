/** A column of a table or view: the relation's id and the column's number in it. */
export interface ColumnRef {
  relation: string
  column: number
}

/** The name under which `columns` shows the wanted column, if it does. */
export function nameOf(columns: Map<string, ColumnRef>, wanted: ColumnRef): string | undefined {
  for (const [name, ref] of columns) {
    if (ref.relation === wanted.relation && ref.column === wanted.column) return name
  }
}

/**
 * Which columns of a view come straight from another relation, by their number in the view. Postgres keeps
 * this with each output column of the stored query (`resorigtbl`, `resorigcol`), and no catalogue view tells
 * it. Only the outermost query counts: what stands deeper belongs to subqueries.
 */
export function columnOrigins(storedQuery: string): Map<number, ColumnRef> {
  const origins = new Map<number, ColumnRef>()
  for (const [, column, relation, origin] of outerText(storedQuery).matchAll(
    /\{TARGETENTRY [^{}]*?:resno (\d+) [^{}]*?:resorigtbl (\d+) :resorigcol (\d+)/g,
  )) {
    if (relation !== '0') origins.set(Number(column), { relation: relation!, column: Number(origin) })
  }
  return origins
}

/** The query's own nodes and their direct children, without anything nested deeper. */
function outerText(storedQuery: string): string {
  let depth = 0
  let kept = ''
  for (let at = 0; at < storedQuery.length; at++) {
    const char = storedQuery[at]!
    if (char === '\\') {
      at++
      continue
    }
    if (char === '{') depth++
    if (depth <= 2) kept += char
    if (char === '}') depth--
  }
  return kept
}
