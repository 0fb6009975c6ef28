import { zodResolver } from '@hookform/resolvers/zod'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { useForm } from 'react-hook-form'
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Form, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { readNumber } from '@/ui/fields/numberText'
import { SearchSelect } from '@/ui/fields/SearchSelect'

type Changed = (value: unknown) => void

function PriceField({ changed, ...bounds }: { changed: Changed; min?: number; max?: number }) {
  const [value, setValue] = useState<number | null>(10)
  function change(next: number | null) {
    changed(next)
    setValue(next)
  }
  return <NumberField aria-label="Price" {...bounds} value={value} onValueChange={change} />
}

function DayField({ changed }: { changed: Changed }) {
  const [day, setDay] = useState('2027-01-15')
  changed(day)
  return <DateField aria-label="Day" min="2027-01-01" value={day} onValueChange={setDay} />
}

const schema = z.object({
  name: z.string().check(z.minLength(1, 'Enter a name')),
  price: z.nullable(z.number('Enter a price')),
})

function ProductForm({ save }: { save: Changed }) {
  const { control, handleSubmit } = useForm({
    resolver: zodResolver(schema),
    defaultValues: { name: '', price: null as number | null },
  })
  return (
    <Form onSubmit={handleSubmit((values) => save(values))}>
      <FormField control={control} name="name" label="Name" hint="As on the slip">
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="price" label="Price">
        {(field) => <NumberField {...field} />}
      </FormField>
      <Button type="submit">Save</Button>
    </Form>
  )
}

describe('NumberField', () => {
  function setUp(bounds: { min?: number; max?: number } = {}) {
    const changed = vi.fn()
    render(<PriceField {...bounds} changed={changed} />)
    return { changed, field: screen.getByLabelText<HTMLInputElement>('Price') }
  }

  it('replaces the old figure, takes comma or point, and reports each key before it is left', async () => {
    const { changed, field } = setUp()
    await userEvent.click(field)
    await userEvent.keyboard('12,5')
    expect(field.value).toBe('12,5')
    expect(changed).toHaveBeenLastCalledWith(12.5)
    await userEvent.tab()
    expect(field.value).toBe('12.50')
  })

  it('refuses letters, a third decimal and a minus where nothing is below zero', async () => {
    const { field } = setUp({ min: 0 })
    await userEvent.click(field)
    await userEvent.keyboard('1-a2.345.6')
    expect(field.value).toBe('12.34')
  })

  it('marks a figure out of bounds and leaves it as it was typed', async () => {
    const { changed, field } = setUp({ max: 100 })
    await userEvent.click(field)
    await userEvent.keyboard('150')
    expect(field).toBeInvalid()
    expect(changed).toHaveBeenLastCalledWith(150)
  })

  it.each([
    ['R 1 234,50', 2, 1234.5],
    ['1,234.50', 2, 1234.5],
    ['1.234,50', 2, 1234.5],
    ['1,234', 2, 1234],
    ['1,234', 3, 1.234],
    ['1,234,567', 2, 1234567],
    ['−3.999', 2, -3999],
    ['.5', 2, 0.5],
    ['12 apples', 2, null],
    ['-', 2, null],
  ])('reads the pasted %j with %i decimals as %j', (text, decimals, expected) => {
    expect(readNumber(text, decimals)).toBe(expected)
  })
})

describe('DateField', () => {
  it.each([
    ['2027-03-05', '2027-03-05', null],
    ['5/3/2027', '2027-03-05', null],
    ['20270305', '2027-03-05', null],
    ['2027-02-30', '', 'Enter a day, such as 2027-01-31'],
    ['2026-12-31', '', 'Choose 2027-01-01 or later'],
    ['2027-03', '', 'Enter a day, such as 2027-01-31'],
  ])('takes the typed %j for %j', async (typed, expected, problem) => {
    const changed = vi.fn()
    render(<DayField changed={changed} />)
    const field = screen.getByLabelText<HTMLInputElement>('Day')
    await userEvent.clear(field)
    await userEvent.type(field, typed)
    await userEvent.tab()
    expect(changed).toHaveBeenLastCalledWith(expected)
    // What can't be read stays to be mended, and says what is wrong with it.
    expect(field.value).toBe(expected || typed)
    expect(field.getAttribute('aria-invalid')).toBe(expected ? null : 'true')
    expect(screen.queryByRole('alert')?.textContent ?? null).toBe(problem)
  })
})

describe('SearchSelect', () => {
  beforeAll(() => {
    // Without a size, a list that draws only what is in view draws nothing.
    vi.spyOn(Element.prototype, 'clientHeight', 'get').mockReturnValue(300)
    Element.prototype.scrollTo = () => {}
  })

  const options = [
    { value: 'a', label: 'Crème brûlée', detail: 'DES-1' },
    { value: 'b', label: 'Crème caramel', detail: 'DES-2', disabled: true },
    { value: 'c', label: 'Ice cream', detail: 'DES-3' },
  ]

  it('opens, searches and chooses by keyboard alone', async () => {
    const changed = vi.fn()
    render(<SearchSelect aria-label="Product" options={options} onValueChange={changed} />)
    await userEvent.tab()
    await userEvent.keyboard('c')
    await userEvent.keyboard('re des')
    expect(screen.getAllByRole('option')).toHaveLength(3)
    // The disabled one can be reached, not chosen.
    await userEvent.keyboard('{ArrowDown}{Enter}')
    expect(changed).not.toHaveBeenCalled()
    await userEvent.keyboard('{ArrowDown}{Enter}')
    expect(changed).toHaveBeenCalledExactlyOnceWith('c')
    expect(screen.queryByRole('listbox')).toBeNull()
    expect(screen.getByLabelText('Product')).toHaveFocus()
  })

  it('offers to create only what is not there yet', async () => {
    const created = vi.fn()
    render(<SearchSelect aria-label="Product" options={options} onCreate={created} />)
    await userEvent.click(screen.getByLabelText('Product'))
    await userEvent.keyboard('ICE CREAM')
    expect(screen.getAllByRole('option')).toHaveLength(1)
    await userEvent.keyboard(' cone{Enter}')
    expect(created).toHaveBeenCalledExactlyOnceWith('ICE CREAM cone')
  })
})

describe('FormField', () => {
  it('ties the error to the field, moves the focus there, and saves once it is mended', async () => {
    const save = vi.fn()
    render(<ProductForm save={save} />)
    await userEvent.type(screen.getByLabelText('Price'), '5')
    await userEvent.click(screen.getByText('Save'))
    const name = screen.getByLabelText('Name')
    await waitFor(() => expect(name).toHaveAccessibleDescription('As on the slip Enter a name'))
    expect(name).toBeInvalid()
    expect(name).toHaveFocus()
    expect(save).not.toHaveBeenCalled()

    await userEvent.type(name, 'Rooibos{Enter}')
    await waitFor(() => expect(save).toHaveBeenCalledExactlyOnceWith({ name: 'Rooibos', price: 5 }))
    expect(name).toBeValid()
  })
})
