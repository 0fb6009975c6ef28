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

/** As a column holds it. A line has its id in either case. */
type Read<Value> = Value extends readonly (infer Line extends { id: string })[]
  ? { [Name in keyof Line]: Name extends 'id' ? string : Line[Name] | null }[]
  : Typed<Value>

type Columns<Schema extends RecordSchema> = {
  [Name in keyof z.input<Schema>]: Read<z.input<Schema>[Name]> | null
}

/**
 * A row as it was read, which may hold more columns than the form has fields but none fewer: an unread one would look
 * empty. A new record has what it begins with, and no id.
 */
export type ReadRecord<Schema extends RecordSchema> =
  (Columns<Schema> & { id?: string | null }) | (Partial<Columns<Schema>> & { id?: null })

type Field = { _zod: { def: unknown } }
type Shape = Record<string, Field>
type Definition = {
  type: string
  innerType?: Field
  options?: readonly Field[]
  element?: Field
  shape?: Shape
}

/** Fields can't show "nothing": an empty text stands for it, and is stored as nothing again. */
const EMPTY: Record<string, unknown> = { string: '', boolean: false, array: [] }

function emptyOf(field: Field): unknown {
  const { type, innerType, options } = field._zod.def as Definition
  if (innerType) return emptyOf(innerType)
  // "Nothing, or an e-mail address" is a choice of two texts.
  if (options) return options.map(emptyOf).find((empty) => empty !== null) ?? null
  return EMPTY[type] ?? null
}

function shown(field: Field, value: unknown): unknown {
  const { element } = field._zod.def as Definition
  const line = (element?._zod.def as Definition | undefined)?.shape
  if (line && Array.isArray(value)) return value.map((each) => fieldsOf(line, each))
  return value ?? emptyOf(field)
}

const fieldsOf = (shape: Shape, record: object): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(shape).map(([name, field]) => [
      name,
      shown(field, (record as Record<string, unknown>)[name]),
    ]),
  )

export const toForm = (schema: RecordSchema, record: object): Record<string, unknown> =>
  fieldsOf(schema.shape, record)

const isLine = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && 'id' in value

/** What was typed as a column holds it, in the lines of a document too. */
export function toStored(value: unknown): unknown {
  if (Array.isArray(value) && value.every(isLine)) {
    return value.map((line) =>
      Object.fromEntries(Object.entries(line).map(([name, typed]) => [name, toStored(typed)])),
    )
  }
  return value === '' ? null : value
}

export const hasLines = (value: unknown): boolean => Array.isArray(value) && value.some(isLine)

export const isSame = (one: unknown, other: unknown): boolean =>
  stableStringify(one) === stableStringify(other)
