/** A feature that a company, or one of its branches, can have or not. */
export interface CompanyOption {
  /**
   * Stored rows carry this text in `option_key`, and isOptionEnabled compares it exactly. Renaming
   * a key therefore cuts it off from the choices already stored: a company that had switched the
   * feature off gets the default again.
   */
  key: CompanyOptionKey
  /** The heading under which it stands. */
  group: string
  /**
   * Label and description are filled by position from the first two places of an entry in GROUPS.
   * Both are strings, so the type check doesn't notice when they are swapped.
   */
  label: string
  description: string
  /** Holds as long as a company has chosen nothing. */
  existingDefault: boolean
  /** Suggested for a company that is set up anew. */
  newDefault: boolean
  /** The release that brought it. */
  introduced: string
}

/**
 * Spread into each option as a pair, so an entry in GROUPS names one constant and not two bare
 * booleans whose order could be mixed up.
 */
type Defaults = Pick<CompanyOption, 'existingDefault' | 'newDefault'>

/**
 * Without a stored row the feature is there. A company's row with `enabled` false takes it away,
 * unless a branch has a row of its own.
 */
const ON: Defaults = { existingDefault: true, newDefault: true }
/**
 * An option that starts switched off has to be listed with this. companyOptionDefault answers true
 * for keys it doesn't know: without rows, 'stock.blind_counts' gives false, but a misspelt
 * 'stock.blind_count' gives true.
 */
const OFF: Defaults = { existingDefault: false, newDefault: false }
/** Companies had these before they could be switched off. */
const KEPT: Defaults = { existingDefault: true, newDefault: false }

/**
 * Heading, then key, then label, description and defaults. The order written here is the order of
 * the registry. A key must occur under one heading only: the compiler reports a repeat within a
 * group but not across groups, where both would be listed and the later one's default would win.
 * The prefix doesn't decide the heading: 'nav.sell_buy_groups' stands under Documents. `as const`
 * keeps each entry a tuple, which the destructuring below needs to tell the texts from the
 * defaults.
 */
const GROUPS = {
  'Point of Sale': {
    'pos.tables': ['Tables', 'Table management and seat assignment.', KEPT],
    'pos.floor_plan': ['Floor Plan', 'Visual floor plan designer with sections and fixtures.', KEPT],
    'pos.courses': ['Course Firing', 'Fire kitchen courses independently.', KEPT],
    'pos.open_tabs': ['Open Tabs', 'Named open tabs for counter service.', KEPT],
    'pos.send_to_kitchen': ['Send to Kitchen / KDS', 'Send orders to the kitchen display system.', KEPT],
    'pos.split_bill': ['Split Bill', 'Split a bill across multiple payers.', KEPT],
    'pos.transfer_table': ['Transfer Table', 'Move an open sale to another table.', KEPT],
    'pos.print_bill': ['Print Bill (Proforma)', 'Print a proforma bill before payment.', KEPT],
    'pos.tips': ['Tips', 'Accept and track tips at tender.', KEPT],
    'pos.order_type_dinein': ['Dine-in Order Type', 'Dine-in as an available order type.', KEPT],
    'pos.order_type_delivery': ['Delivery Order Type', 'Delivery as an available order type.', KEPT],
  },
  Catalogue: {
    'catalogue.kitchen_fields': [
      'Kitchen Fields',
      'Meal type, kitchen station, and prep time on products.',
      KEPT,
    ],
    'catalogue.shelf_life': ['Shelf Life', 'Track product shelf life.', KEPT],
    'catalogue.recipes_bom': [
      'Recipes & BOM',
      'Recipes and bill-of-materials for manufactured products.',
      KEPT,
    ],
    'catalogue.meal_types': ['Meal Types', 'Meal type classification (breakfast, lunch, dinner…).', KEPT],
    'catalogue.combos': ['Combos', 'Combo meals and group pickers.', KEPT],
    'catalogue.set_menus': ['Set Menus', 'Fixed-price set menus.', KEPT],
    'catalogue.modifiers': ['Modifiers', 'Modifier groups and add-ons.', KEPT],
  },
  Operations: {
    'ops.reservations': ['Reservations', 'Table reservations and booking calendar.', KEPT],
    'ops.prep_sheets': ['Prep Sheets', 'Kitchen prep sheets and mise-en-place lists.', KEPT],
    'ops.production': ['Production & Manufacturing', 'Production runs and manufacturing workflows.', KEPT],
    'ops.commissary': ['Commissary', 'Commissary transfers between branches.', KEPT],
    'ops.empties_deposits': ['Empties & Deposits', 'Returnable empties and deposit handling.', KEPT],
    'ops.delivery_platforms': ['Delivery Platforms', 'Uber Eats and Mr D integrations.', KEPT],
    'ops.patron_app': ['Patron App', 'Branded patron mobile app.', KEPT],
    'ops.menus_distribution': ['Menu Distribution', 'Franchisor menu distribution to branches.', KEPT],
  },
  Reports: {
    'reports.kds': ['KDS Reports', 'Kitchen display performance reports.', KEPT],
    'reports.daypart': ['Daypart Analysis', 'Hourly / daypart sales analysis.', KEPT],
    'reports.delivery_platforms': [
      'Delivery Platform Reports',
      'Sales and performance by delivery platform.',
      KEPT,
    ],
  },
  Documents: {
    'docs.sales_orders': ['Sales Orders', 'Customer sales orders as a document type.', ON],
    'docs.picking_slips': ['Picking Slips', 'Warehouse / dispatch picking slips.', ON],
    'docs.client_cards': ['Client History Cards', 'Per-client history cards summarising activity.', OFF],
    'docs.client_documents': ['Client Documents', 'Store arbitrary documents against a client.', OFF],
    'docs.client_id_documents': [
      'Client ID & Proof of Address',
      'Store client ID copies and proof of address. Stores sensitive personal information; only enable where there is a lawful basis to retain it.',
      OFF,
    ],
    'nav.sell_buy_groups': [
      'Sell & Buy Navigation',
      'Groups quotes, orders, invoices and credit notes under Sell, and purchase orders, receiving and creditors under Buy.',
      ON,
    ],
  },
  Traceability: {
    'trace.serial_tracking': [
      'Serial Number Tracking',
      'Track individual serial numbers through stock and sales.',
      OFF,
    ],
    'trace.batch_tracking': [
      'Batch & Expiry Tracking',
      'Track batches and expiry dates for lot-controlled stock.',
      OFF,
    ],
  },
  Scanning: {
    'scan.scan_to_sell': [
      'Scan-to-Sell Enforcement',
      'Require a barcode scan to add an item to a sale.',
      OFF,
    ],
    'scan.lookup_terminals': [
      'Lookup-Only Terminals',
      'Terminals that can only price-check, not tender sales.',
      OFF,
    ],
  },
  Stock: {
    'stock.blind_counts': [
      'Blind Counts',
      'Hide system quantity and variance from counters during counting. Reviewers still see them on the review screen.',
      OFF,
    ],
    'stock.count_approval': [
      'Count Approval',
      'Posting a stocktake requires a second authorised user — the person who counted cannot post it.',
      OFF,
    ],
    'stock.remote_count_links': [
      'Remote Count Links',
      'Send a secure link (with optional PIN) to a helper who can capture counts remotely without a login. Always blind — never exposes prices, system quantities or other tenant data.',
      OFF,
    ],
  },
  Compliance: {
    'compliance.firearms': ['Firearms Register', 'SA Firearms Control Act register and controls.', OFF],
  },
} as const

/**
 * Derived from the value, so a new entry in GROUPS is a valid key at once, without a second list
 * to keep in step.
 */
type Groups = typeof GROUPS
/**
 * Maps each heading to the union of its keys, then joins these unions by indexing with all
 * headings. The shorter `keyof Groups[keyof Groups]` would leave only keys that all groups share,
 * which is never.
 */
export type CompanyOptionKey = { [Group in keyof Groups]: keyof Groups[Group] }[keyof Groups]

/**
 * Flattens the groups once, when the module loads; companyOptions builds its map of defaults from
 * the result. 'pos.tips' becomes an option with group 'Point of Sale', label 'Tips',
 * existingDefault true and newDefault false. The cast is needed because Object.entries gives keys
 * as plain strings. The freeze covers the array and not the options in it. `introduced` is the
 * same for all of them, so an entry from another release needs a value of its own.
 */
export const COMPANY_OPTIONS_REGISTRY: readonly CompanyOption[] = Object.freeze(
  Object.entries(GROUPS).flatMap(([group, options]) =>
    Object.entries(options).map(([key, [label, description, defaults]]) => ({
      key: key as CompanyOptionKey,
      group,
      label,
      description,
      ...defaults,
      introduced: '2026.08',
    })),
  ),
)
