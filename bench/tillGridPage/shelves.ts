/*
 * Invents the stock of a shop in the browser: catalogue rows with their products inside, and the
 * departments to which these belong. Both sides use a department's plain name as its id, which is
 * what ties a product to its department. Pictures are drawn on a canvas once for each department
 * and then shared, so this needs a real document. Barcodes, colours and positions follow from a
 * row's index.
 */
import { withVat } from '@/shared/prices'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import type { PosDepartment } from '@/terminal/catalogue/usePosDepartments'
import { makeProducts } from '@/ui/gallery/products'

export const BRANCH = 'branch'
export const TENANT = 'tenant'

/**
 * Each department that `makeProducts` gives to a row with a picture needs an entry here, or taking
 * the colours apart in `pictureOf` throws.
 */
const DEPARTMENTS: Record<string, [dish: string, food: string]> = {
  Bakery: ['#f6e7cf', '#c98a3c'],
  Butchery: ['#f7dcdc', '#b4443f'],
  Dairy: ['#e5eefb', '#f5f3ea'],
  'Dry goods': ['#f3ecd9', '#c2a15a'],
  'Fruit and vegetables': ['#e3f1dc', '#5c9a3c'],
  'Hot drinks': ['#eee3da', '#6f4a30'],
  'Cold drinks': ['#dff1f5', '#e2803c'],
  Household: ['#ece6f5', '#7b68a6'],
}

const PICTURE_SIZE = 300
/**
 * Holds object URLs that stay valid while the page lives. With eight departments, even 10,000 rows
 * need no more than eight bitmaps.
 */
const pictures = new Map<string, string>()

/** Something round on a dish, as a bitmap like any photograph: drawings cost the browser far more. */
function pictureOf(department: string): string {
  const present = pictures.get(department)
  if (present) return present
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = PICTURE_SIZE
  const context = canvas.getContext('2d')!
  const [dish, food] = DEPARTMENTS[department]!
  context.fillStyle = dish
  context.fillRect(0, 0, PICTURE_SIZE, PICTURE_SIZE)
  // The order matters: the white disc of 120 pixels' radius comes first, and the food of 81 pixels
  // goes on top of it.
  for (const [radius, colour] of [
    [0.4, '#fff'],
    [0.27, food],
  ] as const) {
    context.fillStyle = colour
    context.beginPath()
    context.arc(PICTURE_SIZE / 2, PICTURE_SIZE / 2, PICTURE_SIZE * radius, 0, 2 * Math.PI)
    context.fill()
  }
  // What follows the comma is base64, which `atob` turns into one character per byte. All of it is
  // synchronous, unlike `toBlob`, so `fillShelves` can return its rows directly.
  const bytes = Uint8Array.from(atob(canvas.toDataURL('image/webp').split(',')[1]!), (one) =>
    one.charCodeAt(0),
  )
  const picture = URL.createObjectURL(new Blob([bytes], { type: 'image/webp' }))
  pictures.set(department, picture)
  return picture
}

const COLOURS = ['#0f766e', '#fbbf24', '#dc2626', 'hsl(217 91% 60%)', 'hsl(38 92% 50%)']

/** A shop with so many products: some with a picture, some with a button of their own colour. */
export function fillShelves(count: number): CatalogueRow[] {
  return makeProducts(count).map((made, at) => {
    const price = made.price
    // Row 40 gets barcode 6001000000040 and PLU 4002. At the standard rate a price of 115 has a
    // base price of 100; otherwise the two are equal.
    const product = {
      id: made.id,
      customer_id: TENANT,
      name: made.name,
      sku: `SKU-${at + 1}`,
      barcode: String(6_001_000_000_000 + at),
      plu_code: at % 20 === 0 ? String(4000 + at / 20) : null,
      category: made.department,
      department_group_id: made.department,
      image_url: at % 3 === 1 ? null : pictureOf(made.department),
      retail_incl: price,
      base_price: made.vat === 'Standard' ? price / 1.15 : price,
      vat_type: made.vat === 'Standard' ? 'standard' : 'zero_rated',
      tracking_mode: 'none',
      kitchen_station_id: null,
      removable_ingredients: null,
      modifier_groups: [],
      variants: [],
    }
    // Row 0 has only a picture, row 1 neither, row 2 both, and so on in threes. Rows 2, 5, 8, 11
    // and 14 take colours 2, 0, 3, 1 and 4, so all five get their turn.
    const button_color = at % 3 === 2 ? COLOURS[at % COLOURS.length] : null
    const row = { id: `listing-${at}`, branch_id: BRANCH, product_id: made.id, price: withVat(price, 'none') }
    // The cast keeps the compiler from reporting fields that `CatalogueRow` has and this object
    // lacks.
    return {
      ...row,
      button_color,
      button_size: null,
      button_position: at,
      product,
    } as unknown as CatalogueRow
  })
}

/**
 * Only the shown name is in capitals. The id keeps the table's spelling, because the products'
 * `department_group_id` has to match it.
 */
export const departmentRows = (): PosDepartment[] =>
  Object.keys(DEPARTMENTS).map(
    (name, at) =>
      ({
        id: name,
        tenant_id: TENANT,
        name: name.toUpperCase(),
        parent_id: null,
        button_color: null,
        button_icon: null,
        image_url: null,
        show_on_pos: true,
        sort_order: at,
      }) as unknown as PosDepartment,
  )
