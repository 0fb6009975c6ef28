import type { CompanyOptionKey } from '@/device/options/companyOptionsRegistry'
import { z } from '@/shared/zod'
import type { SelectOption } from '@/ui/fields/Select'

const text = z.string()
const number = z.nullable(z.number('Enter a number'))
const amount = z.nullable(z.number('Enter an amount').check(z.minimum(0, 'Enter 0 or more')))
const whole = z.nullable(z.number('Enter a whole number').check(z.int('Enter a whole number'), z.minimum(0)))
const longest = (length: number) => z.maxLength(length, `At most ${length} characters`)

/** The fields of both forms, called as the columns are. The backend works out the price without VAT and all twin columns. */
export const productSchema = z.object({
  sku: text.check(z.minLength(1, 'SKU is required'), longest(50)),
  name: text.check(z.minLength(1, 'Product name is required'), longest(200)),
  description: text.check(longest(1000)),
  department_group_id: text,
  category_id: text,
  supplier_id: text,
  kitchen_station_id: text,
  vat_type: text,
  sold_unit: text,
  is_active: z.boolean(),
  image_url: text,
  retail_incl: z.number('Sell price is required').check(z.minimum(0, 'Enter 0 or more')),
  cost_excl: amount,
  wholesale1_incl: amount,
  wholesale2_incl: amount,
  wholesale3_incl: amount,
  rrp1: amount,
  rrp2: amount,
  special_price: amount,
  special_cost: amount,
  base_gp_percent: number,
  target_gp_percent: number,
  min_markup_percent: number,
  max_discount_percent: number,
  discount_percent: number,
  plu_code: text,
  item_code: text,
  part_number: text,
  bin_location: text,
  items_in_case: whole,
  pack_size: text,
  shelf_life_days: whole,
  serial_tracking: z.boolean(),
  consignment: z.boolean(),
  bom_enabled: z.boolean(),
  brand: text,
  model: text,
  colour: text,
  size_label: text,
  flavour: text,
  product_make: text,
})

export const newProductSchema = z.extend(productSchema, {
  /** Typed by hand it overrides what follows from the price with VAT; left empty the backend works it out. */
  base_price: amount,
  barcode: text,
  meal_type: text,
  prep_time_minutes: whole,
  allow_decimal_qty: z.boolean(),
  image_url: z.union([z.literal(''), z.url('Enter a web address')]),
})

export const stockCardSchema = z.extend(productSchema, {
  firearms_register: text,
  calibre: text,
  base_unit: text,
  pack_qty_base: z.nullable(z.number().check(z.gt(0, 'Enter more than 0'))),
})

export type NewProductValues = z.output<typeof newProductSchema>
export type StockCardValues = z.output<typeof stockCardSchema>
export type ProductFieldName = keyof NewProductValues | keyof StockCardValues

/** What a new product begins with. */
export const NEW_PRODUCT = { vat_type: 'standard', sold_unit: 'each', is_active: true } as const

/** Which control a field takes. A `lookup` lists rows of the company: `productLookups.ts` reads them. */
export type ProductFieldKind =
  'text' | 'lines' | 'money' | 'percent' | 'whole' | 'decimal' | 'switch' | 'choice' | 'lookup' | 'image'

export type AddSection = 'top' | 'pricing' | 'codes' | 'kitchen' | 'stock' | 'attributes'
export type CardTab = 'general' | 'pricing' | 'stock' | 'codes' | 'attributes'

export interface ProductField {
  name: ProductFieldName
  label: string
  kind: ProductFieldKind
  /** Where the dialog for a new product has it; absent where it hasn't. */
  add?: AddSection
  /** The same for the stock card, and what it calls the field, if otherwise. */
  card?: CardTab
  cardLabel?: string
  /** The card has the same field on a second tab. */
  cardAlso?: CardTab
  placeholder?: string
  cardPlaceholder?: string
  /** The card says more of each choice, such as the kind of a station. */
  cardDetail?: boolean
  isDetailed?: boolean
  /** Stands under the field. */
  hint?: string
  choices?: readonly SelectOption[]
  cardChoices?: readonly SelectOption[]
  /** Only for companies with this option. */
  option?: CompanyOptionKey
  /** The same, where only the card leaves it out. */
  cardOption?: CompanyOptionKey
}

const options = (choices: Record<string, string>): SelectOption[] =>
  Object.entries(choices).map(([value, label]) => ({ value, label }))

export const VAT_TYPES = options({ standard: 'Standard (15%)', zero: 'Zero Rated', exempt: 'Exempt' })
const CARD_VAT_TYPES = options({ standard: 'Yes Standard', zero: 'Zero Rated', exempt: 'Exempt' })
export const SOLD_UNITS = options({
  each: 'Per Unit (Each)',
  kg: 'Per Kg',
  litre: 'Per Litre',
  case: 'Per Case',
  pack: 'Per Pack',
})
const MEAL_TYPES = options({
  starter: 'Starter',
  main: 'Main',
  dessert: 'Dessert',
  beverage: 'Beverage',
  side: 'Side',
  snack: 'Snack',
})
const FIREARMS_REGISTERS = options({
  firearm: 'Firearms',
  ammunition: 'Ammunition',
  part: 'Firearm parts',
  none: 'None: it is no firearm',
})
const BASE_UNITS = options({ g: 'Grams (g)', ml: 'Millilitres (ml)', each: 'Each' })

const KITCHEN = 'catalogue.kitchen_fields'
const RECIPES = 'catalogue.recipes_bom'
const FIREARMS = 'compliance.firearms'

/** Every field of the two forms, in their order. */
export const PRODUCT_FIELDS: readonly ProductField[] = [
  { name: 'sku', label: 'SKU', kind: 'text', add: 'top', card: 'general', placeholder: 'PROD-001' },
  {
    name: 'name',
    label: 'Product Name',
    kind: 'text',
    add: 'top',
    card: 'general',
    placeholder: 'Enter product name',
  },
  {
    name: 'description',
    label: 'Description',
    cardLabel: 'Invoice Description',
    kind: 'lines',
    add: 'top',
    card: 'general',
    placeholder: 'Product description',
  },
  {
    name: 'supplier_id',
    label: 'Supplier',
    kind: 'lookup',
    add: 'stock',
    card: 'general',
    placeholder: 'Select supplier',
  },
  { name: 'department_group_id', label: 'Department', kind: 'lookup', add: 'top', card: 'general' },
  {
    name: 'category_id',
    label: 'Category',
    kind: 'lookup',
    add: 'top',
    card: 'general',
    placeholder: 'Select category',
  },
  {
    name: 'kitchen_station_id',
    label: 'Kitchen Station',
    cardLabel: 'KDS Station',
    kind: 'lookup',
    add: 'kitchen',
    card: 'general',
    placeholder: 'Select station',
    cardPlaceholder: 'Select KDS station',
    cardDetail: true,
    option: KITCHEN,
  },
  {
    name: 'vat_type',
    label: 'VAT Type',
    cardLabel: 'VAT',
    kind: 'choice',
    add: 'top',
    card: 'general',
    choices: VAT_TYPES,
    cardChoices: CARD_VAT_TYPES,
  },
  { name: 'sold_unit', label: 'Sold As', kind: 'choice', add: 'top', card: 'general', choices: SOLD_UNITS },
  {
    name: 'retail_incl',
    label: 'Sell Price (Incl VAT)',
    kind: 'money',
    add: 'top',
    card: 'pricing',
    placeholder: '0.00',
  },
  {
    name: 'is_active',
    label: 'Active',
    hint: 'Available in system',
    kind: 'switch',
    add: 'top',
    card: 'general',
  },
  { name: 'cost_excl', label: 'Cost Excl VAT', kind: 'money', add: 'pricing', card: 'pricing' },
  {
    name: 'base_price',
    label: 'Override Excl (optional)',
    kind: 'money',
    add: 'pricing',
    placeholder: 'Auto',
  },
  { name: 'target_gp_percent', label: 'Target GP %', kind: 'percent', add: 'pricing', card: 'pricing' },
  { name: 'base_gp_percent', label: 'Base GP %', kind: 'percent', add: 'pricing', card: 'pricing' },
  { name: 'min_markup_percent', label: 'Min Markup %', kind: 'percent', add: 'pricing', card: 'pricing' },
  { name: 'max_discount_percent', label: 'Max Discount %', kind: 'percent', add: 'pricing', card: 'pricing' },
  { name: 'discount_percent', label: 'Default Discount %', kind: 'percent', add: 'pricing', card: 'pricing' },
  { name: 'special_price', label: 'Special Price', kind: 'money', add: 'pricing', card: 'pricing' },
  {
    name: 'wholesale1_incl',
    label: 'Wholesale 1',
    cardLabel: 'Wholesale 1 Incl',
    kind: 'money',
    add: 'pricing',
    card: 'pricing',
  },
  {
    name: 'wholesale2_incl',
    label: 'Wholesale 2',
    cardLabel: 'Wholesale 2 Incl',
    kind: 'money',
    add: 'pricing',
    card: 'pricing',
  },
  {
    name: 'wholesale3_incl',
    label: 'Wholesale 3',
    cardLabel: 'Wholesale 3 Incl',
    kind: 'money',
    add: 'pricing',
    card: 'pricing',
  },
  { name: 'special_cost', label: 'Special Cost', kind: 'money', add: 'pricing', card: 'pricing' },
  { name: 'rrp1', label: 'RRP 1', kind: 'money', add: 'pricing', card: 'pricing' },
  { name: 'rrp2', label: 'RRP 2', kind: 'money', add: 'pricing', card: 'pricing' },
  {
    name: 'plu_code',
    label: 'PLU Code',
    kind: 'text',
    add: 'codes',
    card: 'general',
    placeholder: 'Numeric PLU',
  },
  { name: 'barcode', label: 'Barcode', kind: 'text', add: 'codes', placeholder: 'EAN / UPC' },
  {
    name: 'item_code',
    label: 'Item Code / Scale',
    kind: 'text',
    add: 'codes',
    card: 'codes',
    cardAlso: 'general',
  },
  { name: 'part_number', label: 'Part Number', kind: 'text', add: 'codes', card: 'codes' },
  { name: 'bin_location', label: 'Bin Location', kind: 'text', add: 'codes', card: 'codes' },
  {
    name: 'meal_type',
    label: 'Meal Type',
    kind: 'choice',
    add: 'kitchen',
    choices: MEAL_TYPES,
    placeholder: 'Select meal type',
    option: KITCHEN,
  },
  {
    name: 'prep_time_minutes',
    label: 'Prep Time (min)',
    kind: 'whole',
    add: 'kitchen',
    placeholder: '0',
    option: KITCHEN,
  },
  { name: 'image_url', label: 'Product Image', kind: 'image', add: 'kitchen', card: 'general' },
  {
    name: 'items_in_case',
    label: 'Items in Case',
    cardLabel: 'Items in a Case',
    kind: 'whole',
    add: 'stock',
    card: 'stock',
  },
  {
    name: 'pack_size',
    label: 'Pack Size',
    kind: 'text',
    add: 'stock',
    card: 'stock',
    placeholder: 'e.g. 6x330ml',
  },
  {
    name: 'shelf_life_days',
    label: 'Shelf Life (days)',
    cardLabel: 'Sell By Days',
    kind: 'whole',
    add: 'stock',
    card: 'stock',
    option: 'catalogue.shelf_life',
  },
  {
    name: 'base_unit',
    label: 'Base unit (smallest used)',
    kind: 'choice',
    card: 'stock',
    choices: BASE_UNITS,
    option: RECIPES,
  },
  {
    name: 'pack_qty_base',
    label: 'Base units per pack',
    kind: 'decimal',
    card: 'stock',
    placeholder: 'e.g. 500',
    option: RECIPES,
  },
  {
    name: 'firearms_register',
    label: 'Firearms Register',
    kind: 'choice',
    card: 'general',
    choices: FIREARMS_REGISTERS,
    placeholder: 'Not answered yet',
    option: FIREARMS,
  },
  { name: 'calibre', label: 'Calibre', kind: 'text', card: 'general', placeholder: '9 mm', option: FIREARMS },
  { name: 'serial_tracking', label: 'Serial / IMEI', kind: 'switch', add: 'stock', card: 'general' },
  { name: 'consignment', label: 'Consignment', kind: 'switch', add: 'stock', card: 'general' },
  {
    name: 'bom_enabled',
    label: 'BOM / Recipe',
    kind: 'switch',
    add: 'stock',
    card: 'general',
    cardOption: RECIPES,
  },
  { name: 'allow_decimal_qty', label: 'Decimal Qty', kind: 'switch', add: 'stock' },
  {
    name: 'brand',
    label: 'Brand',
    kind: 'text',
    add: 'attributes',
    card: 'attributes',
    placeholder: 'Brand name',
  },
  { name: 'model', label: 'Model', kind: 'text', add: 'attributes', card: 'attributes' },
  { name: 'colour', label: 'Colour', kind: 'text', add: 'attributes', card: 'attributes' },
  { name: 'size_label', label: 'Size', kind: 'text', add: 'attributes', card: 'attributes' },
  { name: 'flavour', label: 'Flavour', kind: 'text', add: 'attributes', card: 'attributes' },
  { name: 'product_make', label: 'Product Make', kind: 'text', add: 'attributes', card: 'attributes' },
]

export const fieldsOfAdd = (section: AddSection) => PRODUCT_FIELDS.filter(({ add }) => add === section)

export const fieldsOfCard = (tab: CardTab): ProductField[] =>
  PRODUCT_FIELDS.filter(({ card, cardAlso }) => card === tab || cardAlso === tab).map((field) => ({
    ...field,
    label: field.cardLabel ?? field.label,
    option: field.cardOption ?? field.option,
    placeholder: field.cardPlaceholder ?? field.placeholder,
    choices: field.cardChoices ?? field.choices,
    isDetailed: field.cardDetail,
  }))
