/*
 * Lets the guest fill his cart and leads him on to the checkout. The catalogue's rows are narrowed
 * by the chosen category, and a press on a tile goes to `adding`, which works on the cart and is
 * shared with the choice dialog. The cart belongs to the parent; the counts on the tiles, the
 * total and both review buttons are derived from it on render. The way out runs through `opened`:
 * first the order drawer, then the reminder of extras if there are some, then onCheckout.
 */
import { LayoutGrid, UtensilsCrossed } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import type { Place } from '@/core/place'
import { useProductAdd } from '@/pos/grid/useProductAdd'
import { itemsText } from '@/sale/cart/itemsText'
import type { Cart } from '@/sale/cart/useCart'
import { formatMoney } from '@/shared/money'
import { usePOSCatalog } from '@/terminal/catalogue/usePOSCatalog'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/page/EmptyState'
import { Skeleton } from '@/ui/page/Skeleton'
import { ChoiceDialog } from './ChoiceDialog'
import { forgottenExtras } from './extras'
import { ForgottenSomething } from './ForgottenSomething'
import { type Business, KioskHeader } from './KioskHeader'
import { type KioskGuest, ORDER_TYPE_NAMES } from './kioskOrder'
import { MenuTiles } from './MenuTiles'
import { OrderDrawer } from './OrderDrawer'
import { useCurrentGoods } from './useCurrentGoods'
import { useMenuLooks } from './useMenuLooks'

interface KioskMenuScreenProps extends Pick<Place, 'branchId'> {
  tenantId: string | null
  business: Business
  guest: KioskGuest
  cart: Cart
  onCheckout: () => void
  onCancel: () => void
}

/**
 * One set for all renders. Made inside the call it would be a new object each time, and look like
 * a change to whatever compares it.
 */
const NO_UNITS: ReadonlySet<string> = new Set()

export function KioskMenuScreen(props: KioskMenuScreenProps) {
  const { branchId, tenantId, business, guest, cart, onCheckout, onCancel } = props
  const catalogue = usePOSCatalog({ branchId, tenantId })
  // Null stands for all items. It is also the key of the tiles, so another category mounts a new
  // list instead of reusing the old one with its state.
  const [category, setCategory] = useState<string | null>(null)
  // One value for both layers, so the drawer and the reminder can't be open together. Null means
  // neither.
  const [opened, setOpened] = useState<'order' | 'extras' | null>(null)
  const { lookOf, lookOfCategory } = useMenuLooks(tenantId, branchId, catalogue)
  // Narrows the rows the catalogue has already filtered; with no category each of them passes. It
  // is memoised because the extras are worked out from it again.
  const shown = useMemo(
    () => catalogue.filteredProducts.filter(({ product }) => !category || product.category === category),
    [catalogue.filteredProducts, category],
  )
  // The same `adding` serves the tiles, the reminder and the choice dialog, so goods pressed in
  // the reminder take the same way as those on the menu.
  const adding = useProductAdd({ onAddToCart: cart.addToCart, mustScan: false, withUnits: NO_UNITS })
  const { itemCount, total } = cart.totals
  // Depends on the lines alone, so opening a layer or changing the category does not count again.
  const counts = useMemo(() => countsOf(cart.cart), [cart.cart])
  // The keys of `counts` are the product ids in the cart. The list is worked out anew when goods
  // are added, also while the reminder is open; `opened` stays as it is even if the list runs
  // empty, so the guest leaves by a button.
  const extras = useMemo(() => forgottenExtras(shown, new Set(counts.keys())), [shown, counts])
  useCurrentGoods(cart, catalogue)
  // Kept the same between renders, so the drawer is not handed a new onClose each time a line
  // changes.
  const close = useCallback(() => setOpened(null), [])
  // Locks the review button in the header and swaps the lower one for a hint, so an empty order
  // can't be opened from here.
  const isEmpty = itemCount === 0
  // Brings its own separator along, so without a member the header's text simply ends after the
  // order type.
  const member = guest.member ? ` · ${guest.member.firstName}` : ''

  return (
    <div className="flex h-full flex-col">
      <KioskHeader
        business={business}
        title={business.name}
        text={ORDER_TYPE_NAMES[guest.orderType] + member}
      >
        <Button variant="outline" size="lg" className="px-5" onClick={onCancel}>
          Start Over
        </Button>
        <Button
          variant="outline"
          size="lg"
          className="px-5 tabular-nums"
          disabled={isEmpty}
          onClick={() => setOpened('order')}
        >
          {isEmpty ? 'Cart empty' : `Review Order · ${formatMoney(total)}`}
        </Button>
      </KioskHeader>
      <div className="flex min-h-0 flex-1">
        <nav
          aria-label="Categories"
          className="flex w-56 shrink-0 flex-col gap-1 overflow-y-auto overscroll-contain border-r p-2 portrait:w-32"
        >
          <CategoryButton
            name="All Items"
            isChosen={category === null}
            onChoose={() => setCategory(null)}
            tone="bg-foreground/8"
          >
            <LayoutGrid aria-hidden strokeWidth={1.75} className="size-7 shrink-0" />
          </CategoryButton>
          {catalogue.categories.map((name) => {
            // Renamed with a capital letter, as JSX takes a small one for a plain HTML tag.
            const { icon: Icon, tone } = lookOfCategory(name)
            return (
              <CategoryButton
                key={name}
                name={name}
                isChosen={category === name}
                onChoose={() => setCategory(name)}
                tone={tone}
              >
                <Icon aria-hidden strokeWidth={1.75} className="size-7 shrink-0" />
              </CategoryButton>
            )
          })}
        </nav>
        <main className="min-w-0 flex-1">
          {shown.length > 0 ? (
            <MenuTiles key={category} rows={shown} counts={counts} lookOf={lookOf} onPress={adding.press} />
          ) : catalogue.isCatalogLoading ? (
            <TilesToCome />
          ) : (
            <EmptyState icon={UtensilsCrossed} title="No items available" className="pt-40" />
          )}
        </main>
      </div>
      {/* Its place is kept free, so that no tile moves under the finger that brings the first one. */}
      <div className="h-24 shrink-0 border-t p-3">
        {isEmpty ? (
          <p className="grid h-full place-items-center text-lg text-muted-foreground">
            Touch what you would like
          </p>
        ) : (
          <Button
            className="h-full w-full justify-between px-6 text-2xl tabular-nums"
            onClick={() => setOpened('order')}
          >
            <span>Review Order · {itemsText(itemCount)}</span>
            <span className="font-semibold">{formatMoney(total)}</span>
          </Button>
        )}
      </div>
      {opened === 'order' && (
        <OrderDrawer
          cart={cart}
          onClose={close}
          onContinue={() => {
            // Setting 'extras' closes the drawer and opens the reminder in one render. With
            // nothing to remind him of, the guest goes straight on. From the reminder, continuing
            // always means the checkout, so he is not asked twice in a row.
            if (extras.length > 0) setOpened('extras')
            else onCheckout()
          }}
        />
      )}
      {opened === 'extras' && (
        <ForgottenSomething
          rows={extras}
          lookOf={lookOf}
          total={total}
          onAdd={adding.press}
          onBack={() => setOpened('order')}
          onContinue={onCheckout}
        />
      )}
      <ChoiceDialog adding={adding} branchId={branchId} onAdd={cart.addToCart} />
    </div>
  )
}

/** How many of each product the guest has. */
function countsOf(lines: Cart['cart']): ReadonlyMap<string, number> {
  const counts = new Map<string, number>()
  // One product may stand on several lines: a line of 2 and another of 1 add up to 3. A product
  // with no line has no entry, so a reader has to expect undefined.
  for (const { productId, quantity } of lines) counts.set(productId, (counts.get(productId) ?? 0) + quantity)
  return counts
}

interface CategoryButtonProps {
  name: string
  isChosen: boolean
  onChoose: () => void
  /** Chosen, it has the ground of its goods. */
  tone: string
  children: React.ReactNode
}

/**
 * A chosen button gets its tone in place of the hover colour, so it looks the same with a pointer
 * on it. aria-pressed tells a screen reader what the tone tells the eye.
 */
export function CategoryButton({ name, isChosen, onChoose, tone, children }: CategoryButtonProps) {
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      className={cn(
        'pressable focus-ring flex min-h-16 shrink-0 items-center gap-3 rounded-lg px-4 py-2 text-left text-lg leading-6',
        'portrait:min-h-24 portrait:flex-col portrait:justify-center portrait:gap-1.5 portrait:px-1 portrait:text-center portrait:text-base portrait:leading-5',
        isChosen ? `${tone} font-semibold` : 'hover:bg-muted',
      )}
      onClick={onChoose}
    >
      {children}
      <span className="min-w-0 break-words text-foreground">{name}</span>
    </button>
  )
}

/**
 * The numbers 0 to 14, used only as keys. The list never changes its order, so a position will do
 * as a key.
 */
const SKELETONS = Array.from({ length: 15 }, (_, at) => at)

/**
 * Shown only while the catalogue loads and there is no row to show. Once there are rows they win,
 * even if loading goes on; if it ends without one, the empty notice takes this place.
 */
function TilesToCome() {
  return (
    <div
      role="status"
      aria-label="Loading the menu"
      className="grid grid-cols-[repeat(auto-fill,minmax(12.5rem,1fr))] gap-3 p-3 portrait:grid-cols-3"
    >
      {SKELETONS.map((at) => (
        <Skeleton key={at} className="h-60 rounded-xl" />
      ))}
    </div>
  )
}
