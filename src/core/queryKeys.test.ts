import { expect, it } from 'vitest'

const SOURCES = import.meta.glob<string>(['../**/*.{ts,tsx}', '!../**/*.test.{ts,tsx}'], {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** A key that begins with its table's name, and what reads for it: a call, or the body of a function. */
const QUERY =
  /queryKey: \[('[^\]]+)\],\s*(?:\w+: .+,\s*){0,2}?(queryFn: .+|(?:async )?queryFn\(\)[^{]*\{[\s\S]*?\n {2,6}\},)/g

/** Two readers write the same in other lines, or know more of a value's type. */
const plain = (text: string) => text.replace(/[\s!]+/g, '')

it('keeps what was read in one form under one key', () => {
  const readers = new Map<string, Set<string>>()
  for (const [, key = '', reader = ''] of Object.values(SOURCES).flatMap((text) => [
    ...text.matchAll(QUERY),
  ])) {
    const known = readers.get(plain(key)) ?? new Set()
    readers.set(plain(key), known.add(plain(reader)))
  }
  expect(readers.size).toBeGreaterThan(100)
  // A page that opens second would show what it finds there in a form that it doesn't know.
  expect([...readers].filter(([, forms]) => forms.size > 1)).toEqual([])
})
