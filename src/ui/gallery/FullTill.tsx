import { type ReactNode, useEffect, useState } from 'react'
import { PortalScopeOf } from '@/core/portal/PortalProvider'
import type { Floor, FloorTable } from '@/pos/floor/floor'
import { GateDialogs } from '@/pos/till/gates/GateDialogs'
import { StartLauncher } from '@/pos/till/Launcher'
import { SellingScreen } from '@/pos/till/selling/SellingScreen'
import { createTill, placeBeforeAll, type Till } from '@/pos/till/till'
import { TillContext } from '@/pos/till/useTill'
import type { CartLine } from '@/sale/cart/cartLine'
import { withVat } from '@/shared/prices'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { storeCatalogue } from '@/terminal/catalogue/storedCatalogue'
import { markSyncSuccess } from '@/terminal/connectivity/syncStaleness'
import { makeProducts } from '@/ui/gallery/products'
import { useTillDensity } from '@/ui/touch/density'

/** Of no company: what this page keeps in the browser is nobody's till. */
const PLACE = {
  terminal_id: 'gallery',
  terminal_code: 'CPT-T1',
  branch_id: 'gallery',
  customer_id: 'gallery',
}
const SCOPE = { type: 'branch', tenantId: PLACE.customer_id, branchId: PLACE.branch_id } as const
const SHIFT = {
  ...{ id: 'shift', branchId: PLACE.branch_id, terminalId: PLACE.terminal_id },
  ...{ openedAt: new Date().toISOString(), openingFloat: 1500 },
}
const PRODUCTS = makeProducts(200)
const numbered = (count: number) => Array.from({ length: count }, (_, at) => at)

const rowOf = ({ id, name, department, price }: (typeof PRODUCTS)[number]) =>
  ({
    id,
    branch_id: PLACE.branch_id,
    product_id: id,
    price: withVat(price, 'none'),
    product: {
      ...{ id, name, category: department, retail_incl: price, image_url: null, tracking_mode: 'none' },
      ...{ modifier_groups: [], variants: [] },
    },
  }) as unknown as CatalogueRow

const lineOf = ({ id, name, price }: (typeof PRODUCTS)[number], at: number): CartLine => ({
  ...{ key: id, productId: id, name, price, basePrice: price, quantity: 1 + (at % 12) },
  ...(at % 5 === 0 && { removedIngredients: ['onion'], specialNote: 'Allergic to nuts: use the other pan' }),
  ...(at % 7 === 0 && { modifiers: [{ name: 'Extra shot of espresso', priceAdjustment: 9 }] }),
})

const TABLE = { id: 'table 15', table_number: 'Terrace window 16', guest_count: 8 }

const tableAt = (at: number): Partial<FloorTable> => ({
  ...{ id: `table ${at}`, floor_plan_id: 'terrace', table_number: `Terrace window ${at + 1}`, capacity: 4 },
  ...{ pos_x: 20 + (at % 6) * 130, pos_y: 20 + Math.floor(at / 6) * 118, width: 80, height: 80 },
  ...{ shape: at % 2 ? 'round' : 'square', status: 'available', orders: [] },
  ...(at % 3 === 0 && {
    ...{ status: 'ordered', guest_count: 4, waiter_name: 'Bartholomeus van der Westhuizen' },
    seated_at: new Date(Date.now() - at * 300_000).toISOString(),
  }),
})

const FLOOR = {
  ...{ floors: [{ id: 'terrace', name: 'Terrace with a view of the harbour', floor_level: 0 }] },
  ...{ tables: numbered(30).map(tableAt), sections: [], fixtures: [], sectionIds: [] },
  ...{ readAt: new Date(), isOld: false },
} as unknown as Floor

const NAMES = ['Nomvula', 'Christoffel', 'Bartholomeus', 'Li']
const PEOPLE = numbered(41).map((at) => ({
  id: `${at}`,
  full_name: `${NAMES[at % NAMES.length]} Mkhize`,
  avatar_url: null,
  clock_in: new Date().toISOString(),
}))

const TABS = numbered(41).map((at) => ({
  ...{ id: `${at}`, order_number: `CPT-20270103-${1000 + at}`, total_amount: 1234.5 * (at + 1), subtotal: 0 },
  customer_name: at % 3 ? `${NAMES[at % NAMES.length]} van der Westhuizen-Mkhize` : null,
  ...{ order_type: 'dine-in', created_at: new Date(Date.now() - at * 600_000).toISOString() },
}))

const ANSWERS: Record<string, object> = {
  read_floor: FLOOR,
  list_open_orders: { orders: TABS },
  staff_attendance: { onShift: PEOPLE, recent: [], result: null, openShift: null },
}

/** Stands in for a backend and a terminal. What the browser keeps of a real one is neither read nor changed. */
export async function fillHouse(): Promise<void> {
  const { terminal_id: terminalId, branch_id: branchId, customer_id: customerId } = PLACE
  const kept = new Map<string, string>([
    ['terminal_session', JSON.stringify(PLACE)],
    [
      'terminal_device_trust',
      JSON.stringify({ v: 2, deviceId: 'gallery', terminalId, branchId, customerId }),
    ],
  ])
  Storage.prototype.getItem = (key) => kept.get(key) ?? null
  Storage.prototype.setItem = (key, value) => void kept.set(key, value)
  Storage.prototype.removeItem = (key) => void kept.delete(key)
  window.fetch = async (_, request) => {
    const { action } = JSON.parse(typeof request?.body === 'string' ? request.body : '{}')
    return action in ANSWERS ? Response.json({ ok: true, ...ANSWERS[action] }) : new Promise(() => {})
  }
  markSyncSuccess()
  await storeCatalogue(branchId, PRODUCTS.map(rowOf))
}

function fullTill(): Till {
  const till = createTill(
    { ...placeBeforeAll(PLACE), displayName: 'Tillora Kitchen & Market at the Harbour' },
    () => {},
  )
  till.cart.setCart(PRODUCTS.slice(0, 40).map(lineOf))
  till.change('sale', { orderType: 'dine-in', selectedTable: TABLE })
  till.change('staff', {
    activeWaiter: { id: 'waiter', full_name: 'Bartholomeus van der Westhuizen' },
    staffSessionStarted: true,
  })
  till.change('shift', { cashSessionId: 'shift', openedAt: new Date().toISOString() })
  return till
}

/** `open` presses what leads on from the till. */
function OpenedTill({ open, children }: { open?: (till: Till) => unknown; children?: ReactNode }) {
  useTillDensity()
  const [till] = useState(fullTill)
  useEffect(() => void open?.(till), [till, open])
  return (
    <PortalScopeOf scope={SCOPE}>
      <TillContext value={till}>
        {children ?? <SellingScreen />}
        <GateDialogs />
      </TillContext>
    </PortalScopeOf>
  )
}

/** Whoever changes one of them looks at it here too, and makes the window small. */
export const TILL_SCREENS: Record<string, ReactNode> = {
  'Till: sign-in': (
    <OpenedTill>
      <StartLauncher />
    </OpenedTill>
  ),
  'Till: order': <OpenedTill />,
  'Till: order, hand-held': <OpenedTill open={(till) => till.change('screen', { isOrderShown: true })} />,
  'Till: floor plan': <OpenedTill open={(till) => till.ask('floorPlan')} />,
  'Till: transfer of a table': <OpenedTill open={(till) => till.ask('transferTable')} />,
  'Till: tabs': <OpenedTill open={(till) => till.ask('openTabs')} />,
  'Till: split bill': <OpenedTill open={(till) => till.ask('splitBill')} />,
  'Till: courses': <OpenedTill open={(till) => till.ask('courses')} />,
  'Till: payment': <OpenedTill open={(till) => till.ask('payment')} />,
  'Till: cash count': (
    <OpenedTill open={(till) => till.ask('cashUp', { shift: SHIFT, closesShift: false })} />
  ),
}
