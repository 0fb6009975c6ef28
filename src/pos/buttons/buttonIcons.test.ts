import { Beef, Cake, Coffee, LayoutGrid, Store, UtensilsCrossed } from 'lucide-react'
import { expect, it } from 'vitest'
import { resolveButtonIcon } from './buttonIcons'

it.each([
  ['Main Course', null, Store],
  ['Mains', null, UtensilsCrossed],
  ['Teas', null, Coffee],
  ['Steak', null, Beef],
  ['Cupcakes', null, Cake],
  ['Beverages', null, LayoutGrid],
  ['Teas', ' Cake ', Cake],
  ['Steak', 'coffee', Beef],
  ['Steak', '☕', Beef],
  ['Steak', 'constructor', Beef],
])('%s with the stored icon %s', (name, button_icon, icon) => {
  expect(resolveButtonIcon({ name, button_icon })).toBe(icon)
})
