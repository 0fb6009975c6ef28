/*
 * A backup's file is one JSON text, compressed in portions that can each be read alone. Every portion is a list of entries, a
 * line each, so that files of several companies can be joined without reading them.
 */

/** Rows of one table, as a JSON text: read here, prices would lose their last digits. */
export interface Entry {
  table: string
  rows: string
}

const FORMAT = 1

export const beginning = (about: Record<string, unknown>) =>
  compressed(`${JSON.stringify({ format: FORMAT, ...about }).slice(0, -1)},"entries":[\n`)

/** The last entry: it has no comma behind it. */
export const ending = (counts: Record<string, number>) => compressed(`${JSON.stringify({ counts })}\n]}\n`)

/** `rows` are JSON texts already. */
export const entryLine = (table: string, rows: string[]) =>
  `{"table":"${table}","rows":[${rows.join(',')}]},\n`

export async function compressed(text: string): Promise<Uint8Array> {
  const stream = new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))
  return new Uint8Array(await new Response(stream).arrayBuffer())
}

export async function readEntries(portion: Uint8Array<ArrayBuffer>): Promise<Entry[]> {
  const stream = new Blob([portion]).stream().pipeThrough(new DecompressionStream('gzip'))
  const text = await new Response(stream).text()
  return text
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [, table, rows] = /^\{"table":"(\w+)","rows":(.*)\},$/.exec(line) ?? []
      if (!table || !rows) throw new Error('A line of this backup can not be read.')
      return { table, rows }
    })
}
