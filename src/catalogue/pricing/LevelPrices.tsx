import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { deleteRow } from '@/core/writes'
import { newId } from '@/shared/ids'
import { money } from '@/shared/officeText'
import { resolveRetailPrice } from '@/shared/prices'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { NumberField } from '@/ui/fields/NumberField'
import { FormDialog } from '@/ui/record/FormDialog'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import type { FormValues } from '@/ui/record/formValues'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { ChooseProducts } from './ChooseProducts'
import {
  type LevelPrice,
  levelPricesQuery,
  levelPricesSchema,
  type PriceLevel,
  setLevelPrices,
} from './priceLevels'

const COLUMNS: DataColumn<LevelPrice>[] = [
  { key: 'name', header: 'Product', value: ({ product }) => product.name, searchable: true },
  {
    key: 'asked',
    header: 'Usual price',
    numeric: true,
    width: 120,
    hideOnPhone: true,
    value: ({ product }) => resolveRetailPrice(product),
    cell: ({ product }) => money(resolveRetailPrice(product)),
  },
  { key: 'price', header: 'In this level', numeric: true, width: 120, cell: ({ price }) => money(price) },
]

interface LevelPricesProps {
  level: PriceLevel
  readOnly: boolean
}

/** What products cost in a level that don't follow its discount. Both prices are with VAT. */
export function LevelPrices({ level, readOnly }: LevelPricesProps) {
  const { data, error, refetch } = useQuery(levelPricesQuery(level.id))
  const [opened, setOpened] = useState<readonly LevelPrice[]>()
  const removal = useSave(({ id }: LevelPrice) => deleteRow('product_price_level_prices', id), {
    success: (_, { product }) => `${product.name} follows the discount of the level again`,
    refresh: ['product_price_level_prices'],
  })
  return (
    <>
      <DataTable
        label={`Prices of ${level.name}`}
        inAddress={false}
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={readOnly ? undefined : (price) => setOpened([price])}
        rowMenu={
          readOnly
            ? undefined
            : (price) => [{ label: 'Remove', onSelect: () => removal.mutate(price), destructive: true }]
        }
        markedActions={readOnly ? undefined : [{ label: 'Change prices', onSelect: setOpened }]}
        actions={
          !readOnly && (
            <Button size="sm" variant="outline" onClick={() => setOpened([])}>
              Set prices
            </Button>
          )
        }
        empty={{
          title: 'No prices of its own',
          description: 'All products follow the discount of the level.',
        }}
      />
      <FormDialog open={opened !== undefined} onClose={() => setOpened(undefined)} className="sm:max-w-2xl">
        {opened && <LevelPricesForm level={level} known={data ?? []} opened={opened} />}
      </FormDialog>
    </>
  )
}

type Item = FormValues<typeof levelPricesSchema>['items'][number]

const LINE_COLUMNS: LineColumn<Item>[] = [
  {
    name: 'product_id',
    label: 'Product',
    field: (field, _item, change) => (
      <ProductSelect
        {...field}
        placeholder="Product"
        onProduct={(product) => change({ asked: resolveRetailPrice(product) })}
      />
    ),
  },
  { label: 'Usual price', width: 100, numeric: true, text: ({ asked }) => asked !== null && money(asked) },
  {
    name: 'price',
    label: 'In this level',
    width: 110,
    numeric: true,
    field: (field) => <NumberField {...field} min={0} placeholder="Price" />,
  },
]

interface LevelPricesFormProps {
  level: PriceLevel
  known: readonly LevelPrice[]
  opened: readonly LevelPrice[]
}

function LevelPricesForm({ level, known, opened }: LevelPricesFormProps) {
  const priceOf = (productId: string) => known.find(({ product }) => product.id === productId)?.price ?? null
  const [record] = useState(() => ({
    items: opened.map(({ id, product, price }) => ({
      id,
      product_id: product.id,
      asked: resolveRetailPrice(product),
      price,
    })),
  }))
  const form = useRecordForm({
    schema: levelPricesSchema,
    record,
    save: ({ values }) =>
      setLevelPrices(
        level,
        values.items.filter(({ product_id, price }) => price !== priceOf(product_id)),
      ),
    success: 'Prices saved: tills ask them as soon as the customer is chosen',
    refresh: ['product_price_level_prices', 'price_change_queue'],
  })
  const items = form.watch('items')
  return (
    <RecordForm form={form} title={`Prices of ${level.name}`} subtitle="Including VAT">
      <div>
        <ChooseProducts
          tenantId={level.tenant_id}
          has={(productId) => items.some(({ product_id }) => product_id === productId)}
          onChosen={(products) =>
            form.setValue(
              'items',
              [
                ...items,
                ...products.map((product) => ({
                  id: newId(),
                  product_id: product.id,
                  asked: resolveRetailPrice(product),
                  price: priceOf(product.id),
                })),
              ],
              { shouldDirty: true },
            )
          }
        />
        <FormLines
          control={form.control}
          name="items"
          empty={{ product_id: '', asked: null, price: null }}
          columns={LINE_COLUMNS}
        />
      </div>
    </RecordForm>
  )
}
