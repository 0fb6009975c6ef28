import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { StrictMode } from 'react'
import { expect, it, vi } from 'vitest'
import { ModifierDialog } from './ModifierDialog'
import type { PosModifierGroup } from './modifiers'

const doneness: PosModifierGroup = {
  id: 'g',
  name: 'How would you like it?',
  min_select: 1,
  max_select: 1,
  is_required: true,
  display_order: 0,
  items: ['Rare', 'Medium'].map((name, display_order) => ({
    id: name,
    group_id: 'g',
    name,
    display_order,
    price_adjustment: 5,
    is_default: false,
    ask_quantity: false,
    quantity_prompt: null,
    quantity_min: null,
    quantity_max: null,
    default_quantity: null,
  })),
}

function open(groups: PosModifierGroup[], removable: string[]) {
  const onConfirm = vi.fn()
  const onOpenChange = vi.fn()
  render(
    <StrictMode>
      <QueryClientProvider client={new QueryClient()}>
        <ModifierDialog
          open
          productId="steak"
          productName="Steak"
          basePrice={200}
          initialGroups={groups}
          initialRemovableIngredients={removable}
          {...{ onConfirm, onOpenChange }}
        />
      </QueryClientProvider>
    </StrictMode>,
  )
  return { onConfirm, onOpenChange, user: userEvent.setup() }
}

const press = (name: string | RegExp) => screen.getByRole('button', { name })

it('waits for what must be asked, and hands over what the guest leaves out and says', async () => {
  const { onConfirm, onOpenChange, user } = open([doneness], ['Onion', 'Tomato'])
  expect(press('Add to Order')).toBeDisabled()
  await user.click(press(/^Rare/))
  for (const name of ['Onion', 'Tomato', 'Onion', 'Onion']) await user.click(press(name))
  await user.type(screen.getByLabelText('Special Instructions'), '  Nut allergy ')
  expect(screen.getByText('R205.00')).toBeVisible()
  await user.click(press('Add to Order'))
  const choice = expect.objectContaining({ modifierItemId: 'Rare', priceAdjustment: 5 })
  expect(onConfirm.mock.calls).toEqual([[[choice], 5, 'Nut allergy', ['Tomato', 'Onion']]])
  expect(onOpenChange).toHaveBeenLastCalledWith(false)
})

it('puts a product with nothing to choose on the order once', () => {
  const { onConfirm, onOpenChange } = open([], [])
  expect(onConfirm.mock.calls).toEqual([[[], 0]])
  expect(onOpenChange).toHaveBeenCalledWith(false)
})
