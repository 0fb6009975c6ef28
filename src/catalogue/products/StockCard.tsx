/*
 * Shows one product as a card of tabs and saves what is changed on it. The tabs made of form
 * fields share a single form, so one save covers them together, while the remaining tabs load
 * their own content on demand and take the form's place while open. A save first passes through
 * submit, which looks for branch prices that a new sell price would replace and asks before going
 * on. What was agreed to travels in a ref from that question to the save function. Faults found in
 * the form mark their tabs and can switch the open one.
 */
import { Suspense, useMemo, useRef, useState } from 'react'
import { useFormState } from 'react-hook-form'
import { ErrorBoundary } from '@/core/errors/ErrorBoundary'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { money } from '@/shared/officeText'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { Skeleton } from '@/ui/page/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordForm } from '@/ui/record/RecordForm'
import { useFaultInSight } from '@/ui/record/useFaultInSight'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { discardPicture } from '../pictures/productPictures'
import { ProductBarcodes } from './ProductBarcodes'
import { PricingFields, type ProductControl, ProductFields } from './ProductFields'
import { type CardTab, fieldsOfCard, stockCardSchema } from './productForm'
import {
  type OwnPrice,
  PRODUCT_QUERIES,
  type Product,
  readOwnPrices,
  saveStockCard,
  stockCardRecord,
} from './products'
import { StockPackFields } from './StockPackFields'
import { STOCK_CARD_TABS } from './stockCardTabs'
import { useTillPrice } from './useTillPrice'

/**
 * The key does double duty: it names the tab and picks its fields through fieldsOfCard, which is
 * why three tabs can share ProductFields. The order matters too, since the first tab here with a
 * fault is the one that gets opened.
 */
const FIELD_TABS: readonly { key: CardTab; label: string; Fields: typeof ProductFields }[] = [
  { key: 'general', label: 'General', Fields: ProductFields },
  { key: 'pricing', label: 'Pricing', Fields: PricingFields },
  { key: 'stock', label: 'Stock & Pack', Fields: StockPackFields },
  { key: 'codes', label: 'Codes & Barcodes', Fields: ProductFields },
  { key: 'attributes', label: 'Attributes', Fields: ProductFields },
]

/** What has tables of its own. */
const PANELS = STOCK_CARD_TABS.map(({ load, ...tab }) => ({ ...tab, Content: loadedOnDemand(load) }))

const TABS = [...FIELD_TABS, ...PANELS]

interface StockCardProps {
  product: Product
  /** For whoever may look at the product and not change it. */
  readOnly: boolean
}

/**
 * With readOnly the same card is drawn, and the flag is handed on to the form, to the barcodes and
 * to the open panel, so each of them has to respect it.
 */
export function StockCard({ product, readOnly }: StockCardProps) {
  const [tab, setTab] = useState<string>('general')
  // Undefined while a tab of fields is open. Then nothing is passed as instead.
  const panel = PANELS.find(({ key }) => key === tab)
  // Stays the same object until the product changes, so a render caused by switching tabs does not
  // give the form a new record. The submit below compares the typed price with it.
  const record = useMemo(() => stockCardRecord(product), [product])
  // A ref and not state, because the save runs in the same submit that fills it and has to read
  // the new list without waiting for a render.
  const ending = useRef<readonly OwnPrice[]>([])
  const form = useRecordForm({
    schema: stockCardSchema,
    record,
    // The seen values are turned back by asStored first: a field the card shows as empty text but
    // the product holds as null goes out as null.
    save: (change) => saveStockCard({ ...change, seen: asStored(change.seen, product) }, ending.current),
    success: 'Product updated successfully',
    failure: 'Failed to update',
    refresh: PRODUCT_QUERIES,
    onSaved: (_, { seen }) => void discardPicture(seen.image_url),
  })
  // Changes the type alone, for the field components that are written against ProductControl. At
  // run time it is the same control.
  const control = form.control as unknown as ProductControl

  const { errors } = useFormState({ control: form.control })
  // Keeps the order of FIELD_TABS. Errors in a pricing field and a codes field give ['pricing',
  // 'codes'], whichever was found first.
  const atFault = FIELD_TABS.flatMap(({ key }) =>
    fieldsOfCard(key).some(({ name }) => name in errors) ? [key as string] : [],
  )
  useFaultInSight(form.control, () => {
    // Moves only when the open tab has no fault itself. With faults on pricing and codes, someone
    // on stock is taken to pricing, and someone on codes stays there.
    if (atFault[0] && !atFault.includes(tab)) setTab(atFault[0])
  })

  // Set from the start of the price check until it ends, so a second press cannot open a second
  // question. A ref changes at once, where state would still read false in the same render.
  const isAsking = useRef(false)
  async function submit() {
    if (isAsking.current) return
    isAsking.current = true
    try {
      const price = form.watch('retail_incl')
      const isNewPrice = price !== null && price !== record.retail_incl
      // Filled anew on each submit, also with an empty list, so that prices from an earlier
      // attempt are not ended by a later one. From 50 to 55 the branch prices are read; an
      // unchanged or empty price skips the reading.
      ending.current = isNewPrice ? await readOwnPrices(product) : []
      if (ending.current.length > 0 && !(await agreesToEnd(ending.current, price!))) return
    } catch (error) {
      return notify.error(error)
    } finally {
      // Runs after a refusal and a failure as well, both of which return from the block above.
      // Without it the card could not be submitted again.
      isAsking.current = false
    }
    return form.submit()
  }

  return (
    <Tabs value={tab} onValueChange={setTab} className="contents">
      <RecordForm
        form={{ ...form, submit }}
        title={`Stock Card – ${product.name}`}
        subtitle="Complete product information"
        state={!product.is_active && <State>Inactive</State>}
        readOnly={readOnly}
        saveLabel="Save Stock Card"
        tabs={
          <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
            {TABS.map(({ key, label }) => (
              <TabsTrigger key={key} value={key}>
                {label}
                {atFault.includes(key) && (
                  <span
                    role="img"
                    aria-label="has a fault"
                    className="size-1.5 rounded-full bg-destructive"
                  />
                )}
              </TabsTrigger>
            ))}
          </TabsList>
        }
        instead={
          panel && (
            <TabsContent value={panel.key}>
              <ErrorBoundary resetKey={panel.key}>
                <Suspense fallback={<Skeleton className="h-40" />}>
                  <panel.Content product={product} readOnly={readOnly} />
                </Suspense>
              </ErrorBoundary>
            </TabsContent>
          )
        }
      >
        {FIELD_TABS.map(({ key, Fields }) => (
          // What was typed on one tab is checked and saved from any other.
          <TabsContent key={key} value={key} forceMount className="data-[state=inactive]:hidden">
            <div className="grid grid-cols-1 gap-4 sm:grid-cols-6">
              <Fields control={control} tenantId={product.customer_id} fields={fieldsOfCard(key)} />
              {key === 'pricing' && <PriceReach product={product} />}
              {key === 'codes' && <ProductBarcodes product={product} readOnly={readOnly} />}
            </div>
          </TabsContent>
        ))}
      </RecordForm>
    </Tabs>
  )
}

/** A branch's manager, whose till may ask another price, would take the card's for his own. */
function PriceReach({ product }: { product: Product }) {
  const { branchId } = usePortalContext().context
  // Read before the return below, as hooks must run in the same order on every render.
  const asked = useTillPrice(product)
  if (!branchId) return null
  return (
    <p className="order-first text-muted-foreground sm:col-span-6">
      The sell price is for all branches.
      {asked !== product.retail_incl && ` This branch has its own: ${money(asked)}.`}
    </p>
  )
}

/** What the card shows for nothing is compared as nothing. */
const asStored = <Seen extends object>(seen: Seen, product: Product): Seen =>
  Object.fromEntries(
    Object.entries(seen).map(([name, value]) => [
      name,
      product[name as keyof Product] === null ? null : value,
    ]),
  ) as Seen

/**
 * Lists each branch with its old and new price: an own price of 48 under a new card price of 55
 * reads as 48 becomes 55. Submit stops without saving when the answer is falsy.
 */
const agreesToEnd = (ending: readonly OwnPrice[], price: number) =>
  confirm({
    title: 'Some branches have a price of their own',
    consequence: (
      <>
        The new price takes its place:
        <span className="mt-2 block max-h-60 overflow-y-auto text-foreground">
          {ending.map((own) => (
            <span key={own.listingId} className="block tabular-nums">
              {own.branchName}: {money(own.price)} becomes {money(price)}
            </span>
          ))}
        </span>
      </>
    ),
    action: 'Change Prices',
  })
