import { type ComponentType, type LazyExoticComponent, lazy, Suspense, useState } from 'react'
import { ErrorBoundary } from '@/core/errors/ErrorBoundary'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { Skeleton } from '@/ui/Skeleton'
import { State } from '@/ui/State'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/Tabs'
import { MarginFigures } from './MarginFigures'
import { type ProductControl, ProductFields } from './ProductFields'
import { type CardTab, fieldsOfCard, stockCardSchema } from './productFields'
import { PRODUCT_QUERIES, type Product, saveStockCard } from './products'
import { STOCK_CARD_TABS, type StockCardTab, type StockCardTabProps } from './stockCardTabs'

const FIELD_TABS: readonly { key: CardTab; label: string }[] = [
  { key: 'general', label: 'General' },
  { key: 'pricing', label: 'Pricing' },
  { key: 'stock', label: 'Stock & Pack' },
  { key: 'codes', label: 'Codes & Barcodes' },
  { key: 'attributes', label: 'Attributes' },
]

type Panel = StockCardTab & { Content: LazyExoticComponent<ComponentType<StockCardTabProps>> }

const PANELS: readonly Panel[] = STOCK_CARD_TABS.flatMap((tab) =>
  tab.load ? [{ ...tab, Content: lazy(tab.load) }] : [],
)

interface StockCardProps {
  product: Product
  /** Head office keeps the menu to itself. */
  readOnly: boolean
}

export function StockCard({ product, readOnly }: StockCardProps) {
  const [tab, setTab] = useState<string>('general')
  const panel = PANELS.find(({ key }) => key === tab)
  const tenantId = product.customer_id
  const form = useRecordForm({
    schema: stockCardSchema,
    record: product,
    save: (change) => saveStockCard(change),
    success: 'Product updated successfully',
    failure: 'Failed to update',
    refresh: PRODUCT_QUERIES,
  })
  const control = form.control as unknown as ProductControl
  return (
    <Tabs value={tab} onValueChange={setTab} className="contents">
      <RecordForm
        form={form}
        title={`Stock Card – ${product.name}`}
        state={!product.is_active && <State>Inactive</State>}
        readOnly={readOnly}
        saveLabel="Save Stock Card"
        tabs={
          <TabsList>
            {[...FIELD_TABS, ...PANELS].map(({ key, label }) => (
              <TabsTrigger key={key} value={key}>
                {label}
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
        {FIELD_TABS.map(({ key }) => (
          // What was typed on one tab is checked and saved from any other.
          <TabsContent key={key} value={key} forceMount className="data-[state=inactive]:hidden">
            <div className="grid grid-cols-1 gap-4 sm:grid-cols-6">
              <ProductFields control={control} tenantId={tenantId} fields={fieldsOfCard(key)} />
              {key === 'pricing' && <MarginFigures control={control} />}
            </div>
          </TabsContent>
        ))}
      </RecordForm>
    </Tabs>
  )
}
