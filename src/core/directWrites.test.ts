import { expect, it } from 'vitest'

const SOURCES = import.meta.glob<string>(['../**/*.{ts,tsx}', '!../**/*.test.{ts,tsx}'], {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** A table, and all that is called on it in one go. */
const QUERY = /\.from\([^()]*\)(\s*\.\w+\(([^()]|\(([^()]|\([^()]*\))*\))*\))+/g

it('asks for the row back wherever one is changed or deleted', () => {
  const queries = Object.entries(SOURCES).flatMap(([file, text]) =>
    Array.from(text.matchAll(QUERY), ([query]) => ({ file, query })),
  )
  const writes = queries.filter(({ query }) => /\.(update|delete)\(/.test(query))
  expect(writes).not.toEqual([])
  // Row rules refuse without an error: see `reachedRow`.
  expect(writes.filter(({ query }) => !query.includes('.select('))).toEqual([])
})
