/*
 * Checks two moments where the timing of `LookupField` matters: Enter pressed before the answer
 * has come, and a choice whose listener moves the focus at once. Both type into a real field with
 * a stubbed search, and each render has its own query client, so no answers carry over between
 * them.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { LookupField, type LookupOption } from '@/ui/fields/LookupField'

it('waits with Enter for what was typed last, while the list still shows what was found before', async () => {
  // The promise runs its callback at once, so `answer` is already the real resolver when the test
  // calls it.
  let answer = (_: LookupOption[]) => {}
  const colas = new Promise<LookupOption[]>((resolve) => {
    answer = resolve
  })
  const search = vi.fn(async (text: string) =>
    text === 'cola' ? colas : [{ value: 'ginger', label: 'Ginger beer' }],
  )
  const choose = vi.fn()
  render(
    <QueryClientProvider client={new QueryClient()}>
      <LookupField aria-label="Product" shown="" queryKey={['goods']} search={search} onChoose={choose} />
    </QueryClientProvider>,
  )
  const field = screen.getByLabelText('Product')
  await userEvent.type(field, 'gin')
  await screen.findByRole('option', { name: 'Ginger beer' })
  await userEvent.clear(field)
  await userEvent.type(field, 'cola')
  // Enter must come after the search for "cola" has started but before it is answered; pressed
  // sooner, it would not test the old list against a pending query.
  await waitFor(() => expect(search).toHaveBeenLastCalledWith('cola'))
  await userEvent.keyboard('{Enter}')
  expect(choose).not.toHaveBeenCalled()
  answer([{ value: 'cola', label: 'Cola' }])
  // Compares the whole list of calls, so a second choice, or one of the ginger beer, fails too.
  await waitFor(() => expect(choose.mock.calls).toEqual([[{ value: 'cola', label: 'Cola' }]]))
})

function Order() {
  const [name, setName] = useState('')
  return (
    <QueryClientProvider client={new QueryClient()}>
      <LookupField
        aria-label="Product"
        shown={name}
        queryKey={['goods']}
        search={async () => [{ value: 'cola', label: 'Cola' }]}
        onChoose={(option) => {
          // Moving the focus blurs the field before React has rendered the new name. Its blur
          // handler still sees "co" typed and nothing chosen, and marks the field as unchosen; the
          // choice has to undo that afterwards.
          setName(option?.label ?? '')
          screen.getByLabelText('Quantity').focus()
        }}
      />
      <input aria-label="Quantity" />
    </QueryClientProvider>
  )
}

it('is no fault when the choice moves on to the next field', async () => {
  render(<Order />)
  const field = screen.getByLabelText('Product')
  await userEvent.type(field, 'co')
  await screen.findByRole('option', { name: 'Cola' })
  await userEvent.keyboard('{Enter}')
  expect(field).toHaveValue('Cola')
  expect(field).not.toHaveAttribute('aria-invalid', 'true')
})
