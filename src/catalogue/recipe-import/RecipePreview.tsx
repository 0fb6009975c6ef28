import { formatMoney } from '@/shared/money'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { TabbedSections } from '@/ui/page/TabbedSections'
import type { Ingredient, MenuItem, ModifierItem, RecipeWorkbookData, ReviewWarning } from './recipeData'

/** Rows of a workbook have no ids. */
const listed = <Row,>(rows: readonly Row[]) => rows.map((row, index) => ({ ...row, id: String(index) }))
type Listed<Row> = Row & { id: string }

const priceText = (price: number | undefined) => (price ? formatMoney(price) : '—')

const price = <Row,>(
  key: string,
  header: string,
  value: (row: Row) => number | undefined,
): DataColumn<Row> => ({
  key,
  header,
  numeric: true,
  width: 135,
  value,
  cell: (row) => priceText(value(row)),
  hideOnPhone: key !== 'meal',
})

const recipe = (variant: string, header: string): DataColumn<Listed<MenuItem>> => ({
  key: `${variant}-lines`,
  header,
  numeric: true,
  width: 105,
  value: ({ lines }) => lines.filter((line) => line.variant.toLowerCase() === variant).length,
  hideOnPhone: 'entirely',
})

const ITEMS: readonly DataColumn<Listed<MenuItem>>[] = [
  { key: 'category', header: 'Category', width: 150, searchable: true, hideOnPhone: 'entirely' },
  { key: 'name', header: 'Item', searchable: true },
  price('meal', 'Meal', ({ meal_price }) => meal_price),
  price('only', 'Only', ({ only_price }) => only_price),
  price('delivery-meal', 'Delivery Meal', ({ delivery_meal_price }) => delivery_meal_price),
  recipe('meal', 'Meal BOM'),
  recipe('only', 'Only BOM'),
]

const INGREDIENTS: readonly DataColumn<Listed<Ingredient>>[] = [
  { key: 'name', header: 'Name', searchable: true },
  { key: 'uom', header: 'UOM', width: 90 },
  { key: 'cost', header: 'Unit Cost', numeric: true, width: 110, cell: ({ cost }) => formatMoney(cost) },
]
/** More are imported than anybody looks through. */
const MOST_INGREDIENTS = 500

const MODIFIERS: readonly DataColumn<Listed<ModifierItem>>[] = [
  { key: 'group', header: 'Group', searchable: true, hideOnPhone: true },
  { key: 'name', header: 'Modifier', searchable: true },
  {
    key: 'price',
    header: 'Price',
    numeric: true,
    width: 110,
    cell: (modifier) => (modifier.price ? `+${formatMoney(modifier.price)}` : '—'),
  },
]

const REVIEW: readonly DataColumn<Listed<ReviewWarning>>[] = [
  { key: 'section', header: 'Section', width: 150, searchable: true, hideOnPhone: 'entirely' },
  { key: 'item', header: 'Item', searchable: true },
  { key: 'issue', header: 'Issue', searchable: true, hideOnPhone: true },
  { key: 'action', header: 'Action', hideOnPhone: 'entirely' },
]

export function RecipePreview({ data }: { data: RecipeWorkbookData }) {
  const { menu_items, ingredients, modifier_items, review_warnings } = data
  return (
    <TabbedSections
      tabs={[
        {
          value: 'items',
          label: 'Menu Items',
          content: (
            <DataTable label="Menu Items" inAddress={false} columns={ITEMS} rows={listed(menu_items)} />
          ),
        },
        {
          value: 'ingredients',
          label: 'Ingredients',
          content: (
            <DataTable
              label="Ingredients"
              inAddress={false}
              columns={INGREDIENTS}
              rows={listed(ingredients.slice(0, MOST_INGREDIENTS))}
            />
          ),
        },
        {
          value: 'modifiers',
          label: 'Modifiers',
          content: (
            <DataTable
              label="Modifiers"
              inAddress={false}
              columns={MODIFIERS}
              rows={listed(modifier_items)}
            />
          ),
        },
        ...(review_warnings.length
          ? [
              {
                value: 'review',
                label: `Review (${review_warnings.length})`,
                content: <ReviewWarnings data={data} />,
              },
            ]
          : []),
      ]}
    />
  )
}

/** What was read otherwise than it stands in the workbook, or not at all. */
export const ReviewWarnings = ({ data }: { data: RecipeWorkbookData }) => (
  <DataTable label="Review" inAddress={false} columns={REVIEW} rows={listed(data.review_warnings)} />
)
