/**
 * Rows without their columns' names. The browser copies each name of each record that it stores or reads: 10,000
 * products have 700,000 of them, which takes a quarter of the time.
 */
export interface Table {
  columns: string[]
  rows: unknown[][]
}

export function toTable(records: readonly object[]): Table {
  const columns = [...new Set(records.flatMap(Object.keys))]
  return { columns, rows: records.map((record) => columns.map((name) => (record as never)[name])) }
}

export function fromTable<Row extends object>({ columns, rows }: Table): Row[] {
  return rows.map((values) => {
    const record: Record<string, unknown> = {}
    for (let at = 0; at < columns.length; at++) {
      // What a record didn't have it doesn't get: a missing list is not an empty one.
      if (values[at] !== undefined) record[columns[at]!] = values[at]
    }
    return record as Row
  })
}
