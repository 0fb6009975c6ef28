import { Salad } from 'lucide-react'
import { type ReactNode, useMemo, useState } from 'react'
import { Link, Route, Routes } from 'react-router'
import { CustomerDisplayCartView } from '@/customer-screens/display/CustomerDisplayCartView'
import { CustomerDisplayTenderOverlay } from '@/customer-screens/display/CustomerDisplayTenderOverlay'
import type { FollowedTill } from '@/customer-screens/display/followTill'
import { drawingFor } from '@/customer-screens/kiosk/drawings'
import { KioskCheckoutScreen } from '@/customer-screens/kiosk/KioskCheckoutScreen'
import { CategoryButton } from '@/customer-screens/kiosk/KioskMenuScreen'
import type { KioskGuest } from '@/customer-screens/kiosk/kioskOrder'
import { MenuTiles } from '@/customer-screens/kiosk/MenuTiles'
import type { KitchenBoardItem } from '@/customer-screens/kitchen/kitchenLines'
import { OrderCard } from '@/customer-screens/kitchen/OrderCard'
import { OrderColumns } from '@/customer-screens/kitchen/OrderColumns'
import { Station } from '@/customer-screens/lookup/PriceLookupPage'
import type { CartLine } from '@/sale/cart/cartLine'
import { saleTotals } from '@/sale/cart/totals'
import { type Cart, useCart } from '@/sale/cart/useCart'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { TILL_SCREENS } from '@/ui/gallery/FullTill'
import { makeProducts } from '@/ui/gallery/products'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { FactRow } from '@/ui/page/Facts'
import { useTillDensity } from '@/ui/touch/density'

const numbered = (count: number) => Array.from({ length: count }, (_, at) => at)
const PRODUCTS = makeProducts(60)
const LONG_NAME = 'Cape Malay curry paste with apricots and toasted almonds, family size'
const BUSINESS = { name: 'Tillora Kitchen & Market at the Harbour', logo: undefined }
const nothing = () => {}

const TABLES = ['7', 'Terrace 12', null, 'Terrace upstairs 12', 'P2', 'The long table by the window', null]

function Kitchen() {
  useTillDensity()
  const now = Date.now()
  const orders = numbered(40).map((at): [string, KitchenBoardItem[]] => [
    `${at}`,
    numbered(at === 2 ? 20 : 1 + (at % 4)).map((line) => ({
      id: `${at} ${line}`,
      sale_id: `${at}`,
      product_id: null,
      quantity: 1 + (line % 3),
      status: line % 3 === 1 ? 'preparing' : 'pending',
      notes: at === 2 || line === 1 ? '+ Extra pepper sauce on the side\nNO onion\nAllergic to nuts' : null,
      created_at: new Date(now - (30 - at) * 60_000).toISOString(),
      kitchen_station_id: null,
      products: PRODUCTS[(at + line) % PRODUCTS.length]!,
      sales: {
        order_number: `CPT-20270103-${1000 + at}`,
        table_number: TABLES[at % TABLES.length]!,
        order_type: TABLES[at % TABLES.length] ? 'dine-in' : 'takeaway',
      },
    })),
  ])
  return (
    <main className="h-dvh overflow-y-auto bg-foreground/12 p-3">
      <OrderColumns
        cards={orders.map(([id, lines]) => [
          id,
          <OrderCard key={id} lines={lines} now={now} canBump canCancel onBump={nothing} />,
        ])}
      />
    </main>
  )
}

const PriceCheck = () => (
  <Station
    check={async (code) => ({
      name: LONG_NAME,
      sku: code,
      imageUrl: null,
      price: 123_456.78,
      packQty: 24,
      label: 'Special until Sunday',
      stock: 1200,
      soldUnit: null,
    })}
  />
)

const lineOf = (at: number): CartLine => ({
  key: `${at}`,
  productId: `${at}`,
  name: at % 3 === 0 ? LONG_NAME : PRODUCTS[at]!.name,
  price: 1234.5,
  basePrice: 1234.5,
  quantity: 1 + (at % 12),
})
const LINES = numbered(20).map(lineOf)
const TOTALS = saleTotals(LINES, { tipAmount: 0, loyaltyDiscount: 0, discountAmount: 0 }, 15)

const TILL: FollowedTill = {
  ...{ code: '', terminalId: '', businessName: BUSINESS.name, logoUrl: null, refusal: null },
  ...{ added: null, pictures: [], products: [] },
  sale: {
    ...{ businessName: BUSINESS.name, logoUrl: null, cart: LINES, discountAmount: 1500, total: 1_234_567.8 },
    ...{ tender: null, thanks: null, isWelcoming: false },
  },
}

const CustomerPays = () => (
  <CustomerDisplayTenderOverlay
    businessName={BUSINESS.name}
    tender={{ method: 'cash', total: 1_234_567.8, tendered: 1_300_000, change: 65_432.2 }}
  />
)

const CATEGORIES = [
  'Burgers',
  'Wraps, salads and toasted sandwiches',
  'Cold drinks and milkshakes to take away',
]

function KioskMenu() {
  useTillDensity()
  const rows = PRODUCTS.map(
    ({ id, name }) => ({ id, price: 89.5, product: { id, name, image_url: null } }) as CatalogueRow,
  )
  return (
    <div className="flex h-dvh">
      <nav className="flex w-56 shrink-0 flex-col gap-1 overflow-y-auto border-r p-2 portrait:w-32">
        {numbered(12).map((at) => (
          <CategoryButton
            key={at}
            name={CATEGORIES[at % 3]!}
            isChosen={at === 1}
            onChoose={nothing}
            tone="bg-muted"
          >
            <Salad aria-hidden className="size-7 shrink-0" />
          </CategoryButton>
        ))}
      </nav>
      <main className="min-w-0 flex-1">
        <MenuTiles
          rows={rows}
          counts={useMemo(() => new Map(PRODUCTS.map(({ id }, at) => [id, at % 4])), [])}
          lookOf={({ product }) => ({ tone: 'bg-muted', drawing: drawingFor(product.name, null, null) })}
          onPress={nothing}
        />
      </main>
    </div>
  )
}

function KioskPayment() {
  useTillDensity()
  const [guest, setGuest] = useState<KioskGuest>({ orderType: 'dinein', member: null, name: 'Nomvula' })
  const cart: Cart = { ...useCart(), cart: LINES, totals: TOTALS }
  return (
    <div className="h-dvh">
      <KioskCheckoutScreen
        {...{ business: BUSINESS, cart, guest }}
        onNameChange={(name) => setGuest({ ...guest, name })}
        hasPrinter
        takesCards
        onBack={nothing}
        onPayCash={nothing}
        onPayCard={nothing}
      />
    </div>
  )
}

const Document = () => (
  <Dialog open>
    <DialogContent className="max-w-4xl" aria-describedby={undefined}>
      <DialogHeader>
        <DialogTitle>PO-10482</DialogTitle>
      </DialogHeader>
      <DialogBody className="grid gap-4">
        <FactRow
          facts={[
            { label: 'Supplier', value: BUSINESS.name },
            { label: 'Total', value: 'R1 234 567.89' },
          ]}
        />
        <p className="whitespace-pre-line">
          {numbered(30)
            .map((at) => `Line ${at + 1} of a note to the driver`)
            .join('\n')}
        </p>
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Item</TableHead>
              <TableHead numeric>Ordered</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {PRODUCTS.slice(0, 40).map(({ id, name }) => (
              <TableRow key={id}>
                <TableCell>{name}</TableCell>
                <TableCell numeric>12</TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      </DialogBody>
      <DialogFooter>
        <Button>Mark Received</Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)

const SCREENS: Record<string, ReactNode> = {
  ...TILL_SCREENS,
  Kitchen: <Kitchen />,
  'Price check': <PriceCheck />,
  'Customer buys': <CustomerDisplayCartView {...TILL} />,
  'Customer pays': <CustomerPays />,
  'Kiosk menu': <KioskMenu />,
  'Kiosk payment': <KioskPayment />,
  'Dialog with a table': <Document />,
}
const pathOf = (name: string) => `/${name.replaceAll(/\W+/g, '-')}`

/** Screens that people use standing up, as on a Friday night: each has the window to itself. */
export const FullScreens = () => (
  <Routes>
    {Object.entries(SCREENS).map(([name, screen]) => (
      <Route key={name} path={pathOf(name)} element={screen} />
    ))}
    <Route
      path="*"
      element={
        <main className="mx-auto grid max-w-md gap-2 p-6">
          <h1 className="font-semibold text-lg">Full screens</h1>
          {Object.keys(SCREENS).map((name) => (
            <Button key={name} asChild variant="outline">
              <Link to={pathOf(name)}>{name}</Link>
            </Button>
          ))}
        </main>
      }
    />
  </Routes>
)
