import type { ImportField, Mapped } from './columns'

export type ImportEntity = 'products' | 'categories' | 'patrons' | 'sales' | 'sale_items' | 'barcodes'

export interface ImportEntityDefinition {
  entity: ImportEntity
  label: string
  templatePath: string
  samplePath: string
  description: string
  /** In the order of the template's columns. */
  fields: readonly ImportField[]
  /** Belongs to one branch, and not to the whole company. */
  needsBranch?: true
}

const files = (entity: ImportEntity) => ({
  entity,
  templatePath: `/import-templates/${entity}_template.csv`,
  samplePath: `/import-templates/sample_${entity}.csv`,
})

export const CSV_IMPORT_ENTITIES: Record<ImportEntity, ImportEntityDefinition> = {
  products: {
    ...files('products'),
    label: 'Products',
    description: 'Product / SKU catalogue from your old POS.',
    fields: [
      { key: 'legacy_id', type: 'string', required: true },
      { key: 'sku', type: 'string', required: true, unique: true },
      { key: 'name', type: 'string', required: true },
      { key: 'category', type: 'string' },
      { key: 'base_price_incl_vat', type: 'number', required: true, positive: true },
      { key: 'cost_excl_vat', type: 'number', positive: true },
      { key: 'unit', type: 'string' },
      { key: 'barcode', type: 'barcode', unique: true },
      { key: 'is_active', type: 'boolean' },
    ],
  },
  categories: {
    ...files('categories'),
    label: 'Categories',
    description: 'Menu / department categories.',
    fields: [
      { key: 'legacy_id', type: 'string', required: true },
      { key: 'name', type: 'string', required: true },
      { key: 'display_order', type: 'number' },
      { key: 'is_active', type: 'boolean' },
    ],
  },
  patrons: {
    ...files('patrons'),
    label: 'Patrons (loyalty members)',
    description: 'Loyalty members & account customers.',
    fields: [
      { key: 'legacy_id', type: 'string', required: true },
      { key: 'name', type: 'string', required: true },
      { key: 'phone_number', type: 'phone', unique: true },
      { key: 'email', type: 'email' },
      { key: 'date_of_birth', type: 'date' },
      { key: 'loyalty_points', type: 'number' },
      { key: 'lifetime_spend', type: 'number' },
      { key: 'visit_count', type: 'number' },
    ],
  },
  sales: {
    ...files('sales'),
    label: 'Historical Sales (read-only)',
    description: 'Sale headers. Imported as historical/read-only — excluded from stock, GL, and loyalty.',
    needsBranch: true,
    fields: [
      { key: 'legacy_id', type: 'string', required: true, unique: true },
      { key: 'order_number', type: 'string' },
      { key: 'sale_date', type: 'datetime', required: true },
      { key: 'total_incl_vat', type: 'number', required: true },
      { key: 'subtotal_excl_vat', type: 'number' },
      { key: 'tax_amount', type: 'number' },
      { key: 'discount_amount', type: 'number' },
      { key: 'payment_method', type: 'string' },
      { key: 'patron_legacy_id', type: 'string' },
      { key: 'waiter_code', type: 'string' },
      { key: 'table_number', type: 'string' },
    ],
  },
  sale_items: {
    ...files('sale_items'),
    label: 'Historical Sale Items',
    description: 'Line items per historical sale. Linked to sales.csv by sale_legacy_id.',
    needsBranch: true,
    fields: [
      { key: 'sale_legacy_id', type: 'string', required: true },
      { key: 'line_number', type: 'number', required: true },
      { key: 'product_legacy_id', type: 'string' },
      { key: 'product_sku', type: 'string' },
      { key: 'description', type: 'string' },
      { key: 'quantity', type: 'number', required: true },
      { key: 'unit_price_incl_vat', type: 'number', required: true },
      { key: 'line_total_incl_vat', type: 'number', required: true },
    ],
  },
  barcodes: {
    ...files('barcodes'),
    label: 'Product Barcodes',
    description:
      'Barcodes for existing products. Match on SKU (preferred) or exact product name. Duplicates inside the company are rejected.',
    fields: [
      { key: 'sku', type: 'string', description: 'SKU of an existing product (preferred match)' },
      { key: 'product_name', type: 'string', description: 'Exact product name — used when no SKU is given' },
      { key: 'barcode', type: 'barcode', required: true, unique: true },
      { key: 'pack_qty', type: 'number', description: 'Units in the scanned pack (default 1)' },
      { key: 'label', type: 'string', description: 'Optional description, e.g. "Case of 24"' },
    ],
  },
}

/** In the order in which they build on each other. */
export const IMPORT_ORDER: readonly { value: ImportEntity; label: string }[] = [
  { value: 'categories', label: 'Categories' },
  { value: 'products', label: 'Products' },
  { value: 'patrons', label: 'Patrons' },
  { value: 'sales', label: 'Sales' },
  { value: 'sale_items', label: 'Sale Items' },
  { value: 'barcodes', label: 'Barcodes' },
]

/** What the backend needs to know of a row to say what it would meet there. Categories meet nothing. */
export const MATCHED_BY: Record<ImportEntity, ((mapped: Mapped) => Mapped) | null> = {
  categories: null,
  products: ({ sku = null, barcode = null }) => ({ sku, barcode }),
  patrons: ({ phone_number, email = null, legacy_id }) => ({
    phone_number: phone_number ?? `legacy-${legacy_id}`,
    email,
  }),
  sales: ({ legacy_id = null }) => ({ legacy_id }),
  sale_items: ({ line_number, description, ...line }) => line,
  barcodes: ({ sku = null, product_name = null, barcode = null }) => ({ sku, product_name, barcode }),
}
