import { stableStringify } from '@/shared/stableJson'
import type { z } from '@/shared/zod'

export type RecordSchema = z.ZodMiniObject

/** An amount is null while its field is empty. */
type Typed<Value> = Value extends number
  ? Value | null
  : Value extends readonly (infer Line extends { id: string })[]
    ? { [Name in keyof Line]: Typed<Line[Name]> }[]
    : Value

/** What stands in the fields. */
export type FormValues<Schema extends RecordSchema> = {
  [Name in keyof z.input<Schema>]: Typed<z.input<Schema>[Name]>
}

/** A row as it was read, which may hold more columns than the form has fields. */
export type ReadRecord<Schema extends RecordSchema> = {
  [Name in keyof z.input<Schema>]?: Typed<z.input<Schema>[Name]> | null
} & { id?: string | null }

type Field = { _zod: { def: unknown } }
type Definition = { type: string; innerType?: Field; options?: readonly Field[] }

/** Fields can't show "nothing": an empty text stands for it, and is stored as nothing again. */
const EMPTY: Record<string, unknown> = { string: '', boolean: false, array: [] }

function emptyOf(field: Field): unknown {
  const { type, innerType, options } = field._zod.def as Definition
  if (innerType) return emptyOf(innerType)
  // "Nothing, or an e-mail address" is a choice of two texts.
  if (options) return options.map(emptyOf).find((empty) => empty !== null) ?? null
  return EMPTY[type] ?? null
}

export const toForm = (schema: RecordSchema, record: object): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(schema.shape).map(([name, field]) => [
      name,
      (record as Record<string, unknown>)[name] ?? emptyOf(field),
    ]),
  )

export const toStored = (value: unknown): unknown => (value === '' ? null : value)

export const isSame = (one: unknown, other: unknown): boolean =>
  stableStringify(one) === stableStringify(other)
