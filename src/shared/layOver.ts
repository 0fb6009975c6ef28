import { stableStringify } from './stableJson'

const isSame = (one: unknown, other: unknown) => stableStringify(one) === stableStringify(other)

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Whoever writes a list anew gives its entries new ids. */
const contentOf = (entry: unknown) => stableStringify(isRecord(entry) ? { ...entry, id: null } : entry)

/**
 * What somebody has changed of `before`, done to the same thing as others have left it by `now`: his fields, and what he has
 * added to a list or taken out of it. Where both have changed one value, his stands.
 */
export function layOver<Value>(before: Value, his: Value, now: Value): Value {
  if (isSame(before, his)) return now
  if (isSame(before, now)) return his
  if (Array.isArray(before) && Array.isArray(his) && Array.isArray(now)) {
    const [known, kept, there] = [before, his, now].map((list) => new Set(list.map(contentOf)))
    return [
      ...now.filter((entry) => kept!.has(contentOf(entry)) || !known!.has(contentOf(entry))),
      ...his.filter((entry) => !known!.has(contentOf(entry)) && !there!.has(contentOf(entry))),
    ] as Value
  }
  if (isRecord(before) && isRecord(his) && isRecord(now)) {
    const fields = Object.keys({ ...now, ...his }).map((name) => [
      name,
      layOver(before[name], his[name], now[name]),
    ])
    // Neither has what somebody has taken away.
    return Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as Value
  }
  return his
}
