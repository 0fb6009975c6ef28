import type { Cursor } from './cursor'

/** A column, or a place inside a JSON column: `address->lines->>0`. */
export interface ColumnPath {
  column: string
  steps: (string | number)[]
  /** Whether the last arrow was `->>`. */
  asText: boolean
}

export function readColumnPath(cursor: Cursor, column = cursor.name()): ColumnPath {
  const path: ColumnPath = { column, steps: [], asText: false }
  while (!path.asText && cursor.take('->')) {
    path.asText = cursor.take('>')
    const index = cursor.match(/-?\d+(?=$|[,.):]|->)/y)
    path.steps.push(index ? Number(index[0]) : cursor.name())
  }
  return path
}
