import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { expect, it } from 'vitest'
import { useAddress } from '../useAddress'
import type { DataColumn } from './columns'
import type { DataFilter } from './filters'
import { useServedRows, type WantedPage } from './servedRows'
import { useTableView } from './tableView'

type Entry = { id: string; day: string }
const COLUMNS: DataColumn<Entry>[] = [{ key: 'day', header: 'Day' }]
const FILTERS: DataFilter<Entry>[] = [{ key: 'day', label: 'Day', kind: 'days' }]
const NEWEST = { key: 'day', direction: 'desc' } as const

function show(read: (wanted: WantedPage) => Entry[], address = '/') {
  const source = {
    queryKey: ['ledger'],
    read: async (wanted: WantedPage) => {
      const all = read(wanted)
      return { rows: all.slice(wanted.skip, wanted.skip + wanted.limit), total: all.length }
    },
  }
  const client = new QueryClient({ defaultOptions: { queries: { retry: false } } })
  const { result } = renderHook(
    () => {
      const view = useTableView(useAddress(), undefined, NEWEST)
      return useServedRows(source, { columns: COLUMNS, filters: FILTERS, view }, NEWEST)
    },
    {
      wrapper: ({ children }) => (
        <MemoryRouter initialEntries={[address]}>
          <QueryClientProvider client={client}>{children}</QueryClientProvider>
        </MemoryRouter>
      ),
    },
  )
  return result
}

it('reads on to the last row, each once, while new ones come at the top', async () => {
  const ids = Array.from({ length: 150 }, (_, at) => String(at))
  const list = show(() => ids.map((id) => ({ id, day: '' })))
  await waitFor(() => expect(list.current.rows).toHaveLength(100))
  ids.unshift('new')
  act(() => list.current.more!.read())
  await waitFor(() => expect(list.current.more).toBeUndefined())
  expect(list.current.rows!.map(({ id }) => id)).toEqual(ids.slice(1))
  expect(await list.current.readAll(() => {}, new AbortController().signal)).toHaveLength(151)
  expect(await list.current.readFirst(2)).toHaveLength(2)
})

it('asks for what the address says, as far as the list has it, and calls a failure one', async () => {
  const asked: WantedPage[] = []
  const list = show((wanted) => {
    asked.push(wanted)
    throw new Error('No line')
  }, '/?q=abc&sort=secret&filter.day=2027-01-01..2027-01-02')
  await waitFor(() => expect(list.current.error).toEqual(new Error('No line')))
  expect(list.current.rows).toBeUndefined()
  const period = { from: '2027-01-01T00:00:00+02:00', before: '2027-01-03T00:00:00+02:00' }
  expect(asked[0]).toMatchObject({ search: 'abc', sort: NEWEST, filters: [{ key: 'day', ...period }] })
})
