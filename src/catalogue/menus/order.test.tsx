/*
 * Tests the reordering hook and its helpers against a fake backend that holds its replies back. A
 * call to the mocked `rpc` queues a function in `asked`, and the exchange in `stored` happens only
 * when a test runs that function through `answer`. So a test can look at the screen while a move
 * is still unanswered, then let it succeed or fail and compare the list with `stored`.
 */
import { QueryClient, QueryClientProvider, useQuery } from '@tanstack/react-query'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, it, vi } from 'vitest'
import { OrderArrows } from './OrderArrows'
import { inOrder, type Ordered, placeBehind, useOrder } from './order'

/**
 * `vi.mock` is lifted above the imports, so the mock its factory refers to has to be hoisted with
 * it.
 */
const rpc = vi.hoisted(() => vi.fn())
vi.mock('@/core/backendClient', () => ({ backendClient: { rpc } }))

/** As the backend holds them. */
let stored: Ordered[]
/** What it has been asked and hasn't answered. */
let asked: ((error?: Error) => void)[]

beforeEach(() => {
  // Places follow the index: Milk 0, Size 1, Sugar 2.
  stored = ['Milk', 'Size', 'Sugar'].map((name, display_order) => ({ id: name, name, display_order }))
  asked = []
  rpc.mockReset().mockImplementation((_, { _one, _other }) => ({
    throwOnError: () =>
      new Promise<void>((resolve, reject) =>
        asked.push((error) => {
          if (error) return reject(error)
          // Looked up when the answer is given, not when the question is asked, so a second
          // exchange works on the places the first one left. Sugar 2 and Size 1 become Sugar 1 and
          // Size 2.
          const [one, other] = [_one, _other].map((id) => stored.find((row) => row.id === id)!)
          const places = [other!.display_order, one!.display_order]
          stored = stored.map((row) =>
            row === one
              ? { ...row, display_order: places[0]! }
              : row === other
                ? { ...row, display_order: places[1]! }
                : row,
          )
          resolve()
        }),
      ),
  }))
})

const KEY = ['modifier_groups']

function List() {
  const { data: rows = [] } = useQuery({ queryKey: KEY, queryFn: async () => inOrder(stored) })
  const move = useOrder<Ordered>('modifier_groups', KEY)
  return (
    <ul>
      {rows.map((row, place) => (
        <li key={row.id} aria-label={row.name}>
          <OrderArrows
            name={row.name}
            place={place}
            isLast={place === rows.length - 1}
            disabled={false}
            onMove={(direction) => move(row, direction)}
          />
        </li>
      ))}
    </ul>
  )
}

const shown = () => screen.getAllByRole('listitem').map((row) => row.getAttribute('aria-label'))
/**
 * Answers the oldest request still open, so there has to be one. `act` lets React settle before
 * the test goes on.
 */
const answer = (error?: Error) => act(async () => asked.shift()!(error))

async function pressUp(name: string) {
  render(
    <QueryClientProvider client={new QueryClient()}>
      <List />
    </QueryClientProvider>,
  )
  ;(await screen.findByRole('button', { name: `Move up: ${name}` })).focus()
  await userEvent.keyboard('{Enter}')
}

it('is pressed on from place to place before the backend has answered, and keeps the focus', async () => {
  await pressUp('Sugar')
  await waitFor(() => expect(shown()).toEqual(['Milk', 'Sugar', 'Size']))
  await userEvent.keyboard('{Enter}')
  await waitFor(() => expect(shown()).toEqual(['Sugar', 'Milk', 'Size']))
  // The other way round, the second exchange would find the rows where they had been.
  expect(asked).toHaveLength(1)
  // The second request goes out only after this answer, and the next line answers that one.
  await answer()
  await answer()
  await waitFor(() => expect(inOrder(stored).map(({ name }) => name)).toEqual(['Sugar', 'Milk', 'Size']))
  expect(shown()).toEqual(['Sugar', 'Milk', 'Size'])
  expect(screen.getByRole('button', { name: 'Move down: Sugar' })).toHaveFocus()
})

it('shows the list as it stands when a move is refused', async () => {
  await pressUp('Sugar')
  await waitFor(() => expect(shown()).toEqual(['Milk', 'Sugar', 'Size']))
  // `stored` is untouched by a refusal, so reading it again puts Sugar back to the end.
  await answer(new Error('refused'))
  await waitFor(() => expect(shown()).toEqual(['Milk', 'Size', 'Sugar']))
})

it('parts neighbours that share a place', async () => {
  // With all three at 0 the names decide the order. The move first numbers them 0, 1, 2 and then
  // swaps Size and Sugar.
  stored = stored.map((row) => ({ ...row, display_order: 0 }))
  await pressUp('Sugar')
  await waitFor(() => expect(shown()).toEqual(['Milk', 'Sugar', 'Size']))
  expect(rpc).toHaveBeenCalledWith(
    'exchange_places',
    expect.objectContaining({ _one: 'Sugar', _other: 'Size', _listed: ['Milk', 'Size', 'Sugar'] }),
  )
})

it('puts a new row behind all others, also where one was deleted', () => {
  expect(placeBehind([])).toBe(0)
  // The highest place is 3, so the new row gets 4. The number of rows would give 3, which is
  // taken.
  expect(placeBehind([{ display_order: 0 }, { display_order: 3 }, { display_order: null }])).toBe(4)
})
