import { QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { queryClient } from '@/core/routes/queryClient'
import { FavouritesScreen } from './FavouritesScreen'
import { catalogueRow } from './testRows'

vi.mock('../alertSounds')

const group = (name: string, more: object) => ({
  ...{ id: name, name, max_select: 1, ...more },
  items: [{ id: `${name} item`, group_id: name, name: `${name} of the day`, price_adjustment: 0 }],
})
const sauce = group('Sauce', { is_required: false, min_select: 0 })
const side = group('Side', { is_required: true, min_select: 1 })

it('adds a favourite with one tap, and asks only for what the kitchen must know', async () => {
  const added = vi.fn()
  const rows = Object.entries({ Burger: [sauce], Steak: [sauce, side] }).map(([name, groups]) =>
    catalogueRow(name, 90, { product: { modifier_groups: groups as never } }),
  )
  render(
    <QueryClientProvider client={queryClient}>
      <FavouritesScreen
        tenantId={null}
        branchId={null}
        allDepartments={[]}
        rootDepartments={[]}
        products={rows}
        tileStyles={new Map()}
        onDepartmentClick={() => {}}
        onAddToCart={added}
      />
    </QueryClientProvider>,
  )
  await userEvent.click(screen.getByTitle('Burger'))
  expect(added).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ name: 'Burger' }))
  await userEvent.click(screen.getByTitle('Steak'))
  expect(added).toHaveBeenCalledOnce()
  expect(screen.queryByText('Sauce of the day')).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: /Side of the day/ }))
  await userEvent.click(screen.getByRole('button', { name: 'Add to Order' }))
  expect(added).toHaveBeenLastCalledWith(
    expect.objectContaining({ name: 'Steak', modifiers: [expect.objectContaining({ groupName: 'Side' })] }),
  )
})
