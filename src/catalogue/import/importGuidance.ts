const FOLDER = '/import-templates/'

interface TemplateFile {
  name: string
  label: string
  kind: 'guide' | 'template' | 'sample'
}

export const IMPORT_TEMPLATE_FILES: readonly TemplateFile[] = [
  { name: 'Tillora_CSV_Import_Guide.pdf', label: 'Step-by-step PDF guide', kind: 'guide' },
  { name: 'products_template.csv', label: 'Products template', kind: 'template' },
  { name: 'categories_template.csv', label: 'Categories template', kind: 'template' },
  { name: 'patrons_template.csv', label: 'Patrons template', kind: 'template' },
  { name: 'sales_template.csv', label: 'Sales template (historical)', kind: 'template' },
  { name: 'sale_items_template.csv', label: 'Sale Items template (historical)', kind: 'template' },
  { name: 'sample_categories.csv', label: 'Sample — categories', kind: 'sample' },
  { name: 'sample_products.csv', label: 'Sample — products', kind: 'sample' },
  { name: 'sample_patrons.csv', label: 'Sample — patrons', kind: 'sample' },
  { name: 'sample_sales.csv', label: 'Sample — sales', kind: 'sample' },
  { name: 'sample_sale_items.csv', label: 'Sample — sale items', kind: 'sample' },
]

export const templatePath = ({ name }: Pick<TemplateFile, 'name'>) => FOLDER + name

export const GUIDE_PATH = templatePath(IMPORT_TEMPLATE_FILES[0]!)

export const IMPORT_PROCESS_STEPS = [
  {
    n: 1,
    title: 'Export CSVs from your old POS',
    detail: 'Use the Reports/Backoffice → Export → CSV menu. Save each file as UTF-8 CSV.',
  },
  {
    n: 2,
    title: 'Choose target branch',
    detail:
      'Pick the specific branch the data belongs to. "All branches" is only valid for catalogue data (products, categories, patrons).',
  },
  {
    n: 3,
    title: 'Pick the entity & upload',
    detail: 'Run one entity at a time, in this order: Categories → Products → Patrons → Sales → Sale Items.',
  },
  {
    n: 4,
    title: 'Map columns',
    detail: 'Auto-mapping handles most files. Confirm or adjust where headers do not match.',
  },
  {
    n: 5,
    title: 'Validate',
    detail: 'The wizard flags missing fields, bad numbers, invalid dates, and unmappable rows.',
  },
  {
    n: 6,
    title: 'Resolve collisions',
    detail:
      'For each duplicate SKU or patron: skip, overwrite, or create new with -LEGACY suffix. Every decision is logged.',
  },
  {
    n: 7,
    title: 'Dry-run preview',
    detail: 'See exactly what will be created, updated, and skipped — nothing is written yet.',
  },
  {
    n: 8,
    title: 'Commit',
    detail: 'Historical sales are tagged read-only and excluded from stock/GL/loyalty.',
  },
] as const

/** Those that are `ok` are looked at before the upload, the others are about the order of the files. */
export const IMPORT_QUALITY_CHECKLIST = [
  { ok: true, text: 'CSV is UTF-8 encoded (Excel: Save As → CSV UTF-8)' },
  { ok: true, text: 'First row contains the exact required headers (lowercase, snake_case)' },
  { ok: true, text: 'Every row has a unique legacy_id from the source system' },
  {
    ok: true,
    text: 'Prices are VAT-inclusive (15%), use a dot for decimals (89.00), no currency symbols',
  },
  { ok: true, text: 'Dates are YYYY-MM-DD or YYYY-MM-DD HH:MM:SS' },
  { ok: true, text: 'Phone numbers include country code (+27...)' },
  { ok: true, text: 'Booleans are lowercase: true / false' },
  {
    ok: false,
    text: 'Sale Items reference a sale_legacy_id that exists in the sales.csv you have already imported',
  },
  {
    ok: false,
    text: 'Sale Items reference a product_legacy_id (or product_sku) that exists in the products.csv you have already imported',
  },
  {
    ok: false,
    text: 'You have selected the correct branch for sales / sale_items (cannot use "All branches")',
  },
] as const
