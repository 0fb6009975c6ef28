import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { createMemoryRouter, Link, RouterProvider } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { LookupField } from '@/ui/fields/LookupField'
import { NumberField } from '@/ui/fields/NumberField'
import { NotifierArea } from '@/ui/layers/ToastAreas'
import { notify } from '@/ui/layers/toast'
import { notePerson } from './drafts'
import { FormDialog } from './FormDialog'
import { FormLines } from './FormLines'
import { RecordDialog, RecordPage } from './OpenedRecord'
import { RecordForm } from './RecordForm'
import { useOpenRecord } from './useOpenRecord'
import { type RecordChange, useRecordForm } from './useRecordForm'

type Product = {
  id: string
  name: string
  sku: string
  note: string | null
  price: number | null
  shops: string[]
  lines: []
}

const schema = z.object({
  name: z.string().check(z.minLength(1, 'Enter a name')),
  sku: z.string(),
  note: z.union([z.literal(''), z.string().check(z.minLength(3))]),
  price: z.number('Enter a price'),
  shops: z.array(z.string()),
  lines: z.array(z.object({ id: z.string(), what: z.string(), count: z.number('How many?') })),
})

const RUSKS: Product = {
  id: 'p1',
  name: 'Rusks',
  sku: 'BAK-1',
  note: null,
  price: 20,
  shops: ['CPT', 'PTA'],
  lines: [],
}
let stored: Product
const save = vi.fn<(change: RecordChange) => Promise<unknown>>()

function Fields({ product }: { product: Product | null }) {
  const form = useRecordForm({ schema, record: product ?? {}, save })
  return (
    <RecordForm form={form} title={product?.name ?? 'New product'}>
      {(['name', 'sku', 'note'] as const).map((name) => (
        <FormField key={name} control={form.control} name={name} label={name}>
          {(field) => <Input {...field} />}
        </FormField>
      ))}
      <FormField control={form.control} name="price" label="price">
        {(field) => <NumberField {...field} />}
      </FormField>
      <FormField control={form.control} name="shops" label="shops">
        {({ value, onValueChange, ...field }) => (
          <Input
            {...field}
            value={value.join(' ')}
            onValueChange={(text) => onValueChange(text ? text.split(' ') : [])}
          />
        )}
      </FormField>
      <FormLines
        control={form.control}
        name="lines"
        empty={{ what: '', count: null }}
        columns={[
          { name: 'what', label: 'what', field: (field) => <Input {...field} /> },
          { name: 'count', label: 'count', field: (field) => <NumberField {...field} decimals={0} /> },
        ]}
      />
    </RecordForm>
  )
}

function Products() {
  const { open, openNew } = useOpenRecord()
  return (
    <>
      <button type="button" onClick={() => open('p1')}>
        Open
      </button>
      <button type="button" onClick={openNew}>
        Add
      </button>
      <RecordDialog name="product" queryKey={['products']} read={async (id) => (id === 'p1' ? stored : null)}>
        {(product) => <Fields product={product} />}
      </RecordDialog>
    </>
  )
}

const Page = () => (
  <RecordPage id="p1" title="Rusks" name="product" queryKey={['products']} read={async () => stored}>
    {(product) => <Fields product={product} />}
  </RecordPage>
)

async function openProducts(at = '/products') {
  stored = RUSKS
  save.mockReset().mockResolvedValue(null)
  const client = new QueryClient()
  const router = createMemoryRouter(
    [
      { path: '/products', Component: Products },
      { path: '/page', Component: Page },
      { path: '/', element: <Link to="/products">Products</Link> },
    ],
    { initialEntries: ['/', at] },
  )
  render(
    <QueryClientProvider client={client}>
      <NotifierArea />
      <RouterProvider router={router} />
    </QueryClientProvider>,
  )
  return { router, client, user: userEvent.setup() }
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
async function type(label: string, text: string) {
  const field = await screen.findByLabelText(label)
  await userEvent.clear(field)
  if (text) await userEvent.type(field, text)
}

afterEach(() => vi.restoreAllMocks())

it('sends what was changed, with what the user saw there, and closes', async () => {
  const { router } = await openProducts()
  await press('Open')
  expect(await screen.findByLabelText('name')).toHaveFocus()
  await type('price', '25')
  // Typed and taken back: no change.
  await type('note', 'x')
  await type('note', '')
  await press('Save')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(save.mock.calls[0]![0]).toMatchObject({
    id: 'p1',
    isNew: false,
    changes: { price: 25 },
    seen: { price: 20 },
  })
  expect(router.state.location.search).toBe('')
})

it('shows a refusal at its field, and puts the first fault in focus', async () => {
  await openProducts()
  await press('Open')
  await type('name', '')
  await type('sku', 'BAK-2')
  await press('Save')
  expect(await screen.findByText('Enter a name')).toBeVisible()
  await waitFor(() => expect(screen.getByLabelText('name')).toHaveFocus())
  expect(save).not.toHaveBeenCalled()

  await type('name', 'Rusk')
  const details = 'Key (customer_id, sku)=(c1, BAK-2) already exists.'
  save.mockRejectedValue({
    code: '23505',
    message: 'duplicate key value violates unique constraint',
    details,
  })
  await press('Save')
  await waitFor(() => expect(screen.getByLabelText('sku')).toHaveAccessibleDescription(/has this already/))
  expect(screen.getByLabelText('sku')).toHaveFocus()
})

it('keeps what was typed when somebody else changes the record, and compares with the new state', async () => {
  const { client } = await openProducts()
  await press('Open')
  await type('shops', 'CPT PTA DBN')
  await type('price', '25')
  stored = { ...RUSKS, name: 'Rusks 500 g', price: 22, shops: ['PTA'] }
  await client.invalidateQueries()
  await waitFor(() => expect(screen.getByLabelText('name')).toHaveValue('Rusks 500 g'))
  expect(screen.getByLabelText('price')).toHaveValue('25')
  expect(screen.getByLabelText('price')).toHaveAccessibleDescription('Somebody else has written: 22')
  // What one has taken out of a list doesn't come back with what the other adds.
  expect(screen.getByLabelText('shops')).toHaveValue('PTA DBN')
  await press('Save')
  await waitFor(() => expect(save).toHaveBeenCalled())
  expect(save.mock.calls[0]![0]).toMatchObject({
    changes: { price: 25, shops: ['PTA', 'DBN'] },
    seen: { price: 22, shops: ['PTA'] },
  })
})

it('gives back what was typed when the sign-in ended, to the same person alone', async () => {
  const signOut = () => {
    notePerson(null)
    cleanup()
  }
  const typedBy = async (person: string) => {
    notePerson(person)
    await openProducts()
    await press('Open')
    return (await screen.findByLabelText<HTMLInputElement>('name')).value
  }
  await typedBy('lerato')
  await type('name', 'Rusks 500 g')
  signOut()
  expect(await typedBy('lerato')).toBe('Rusks 500 g')
  signOut()
  expect(await typedBy('sipho')).toBe('Rusks')
  // Who leaves by himself has been asked.
  await type('name', 'Rusks 1 kg')
  cleanup()
  expect(await typedBy('sipho')).toBe('Rusks')
})

it('asks before typed work goes, by Escape and by Back alike', async () => {
  const { router, user } = await openProducts()
  await press('Open')
  await type('price', '25')
  for (const leave of [() => user.keyboard('{Escape}'), () => void router.navigate(-1)]) {
    await leave()
    await user.click(
      within(await screen.findByRole('alertdialog')).getByRole('button', { name: 'Keep editing' }),
    )
    await waitFor(() => expect(screen.queryByRole('alertdialog')).toBeNull())
    expect(screen.getByLabelText('price')).toHaveValue('25.00')
  }
  await user.keyboard('{Escape}')
  await user.click(within(await screen.findByRole('alertdialog')).getByRole('button', { name: 'Discard' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(router.state.location).toMatchObject({ pathname: '/products', search: '' })
})

it('sends a new record under one id until it is answered, with the lines that were typed', async () => {
  const { user } = await openProducts('/products?id=new')
  await type('name', 'Biltong')
  await type('price', '90')
  await user.click(within(screen.getByRole('group', { name: 'New line' })).getByLabelText('what'))
  await user.keyboard('Beef{Enter}3{Enter}Salt{Enter}1')
  save.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await press('Save')
  expect(await screen.findByText('Connection lost')).toBeVisible()
  await press('Save')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  const [first, second] = save.mock.calls.map(([change]) => change)
  expect(second).toMatchObject({ id: first!.id, isNew: true, changes: { name: 'Biltong', note: null } })
  expect(second!.values.lines).toMatchObject([
    { what: 'Beef', count: 3 },
    { what: 'Salt', count: 1 },
  ])
  expect(second!.values.lines).toEqual(first!.values.lines)
})

it('says once that a page was saved whose first answer was lost', async () => {
  const { client } = await openProducts('/page')
  const said = vi.spyOn(notify, 'success')
  const isIdle = () => waitFor(() => expect(client.isFetching() + client.isMutating()).toBe(0))
  await type('price', '25')
  save.mockRejectedValueOnce(new TypeError('Failed to fetch')).mockImplementationOnce(async () => {
    stored = { ...RUSKS, price: 25 }
  })
  await press('Save')
  await isIdle()
  await press('Save')
  await waitFor(() =>
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Save' }).disabled).toBe(true),
  )
  await isIdle()
  expect(said.mock.calls).toEqual([['Saved']])
})

function Choice() {
  const form = useRecordForm({ schema: z.object({ what: z.string() }), record: {}, save })
  return (
    <RecordForm form={form} title="Choice">
      <FormField control={form.control} name="what" label="what">
        {({ value, onValueChange, ...field }) => (
          <LookupField
            {...field}
            shown={value}
            queryKey={['goods']}
            search={async () => [{ value: 'Beef', label: 'Beef' }]}
            onChoose={(option) => onValueChange(option?.value ?? '')}
          />
        )}
      </FormField>
    </RecordForm>
  )
}

it('is not saved without what was typed and never chosen, and offers the choice again', async () => {
  save.mockReset().mockResolvedValue(null)
  const element = (
    <FormDialog open onClose={() => {}}>
      <Choice />
    </FormDialog>
  )
  render(
    <QueryClientProvider client={new QueryClient()}>
      <RouterProvider router={createMemoryRouter([{ path: '/', element }])} />
    </QueryClientProvider>,
  )
  await type('what', 'bee')
  await press('Save')
  await userEvent.click(await screen.findByRole('option', { name: 'Beef' }))
  expect(save).not.toHaveBeenCalled()
  await press('Save')
  await waitFor(() => expect(save.mock.calls[0]?.[0].values).toEqual({ what: 'Beef' }))
})

it('says so when the address names a record that is not there', async () => {
  await openProducts('/products?id=gone')
  expect(await screen.findByText('This product is not here')).toBeVisible()
})
