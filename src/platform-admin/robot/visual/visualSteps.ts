/** A stretch of the day that the robot goes through, and the page that is shown for it. */
export interface VisualStep {
  /**
   * Tells one step from the next during the replay, and is what `SuiteSize` looks for to count the
   * security tests. It must be unique, or two neighbouring steps would run into one.
   */
  id: string
  /**
   * More than a caption: the replay stores it as the category of each result, and the list groups
   * by it. Two steps with the same label would share a group, and a new wording for the security
   * step has to be carried over to the runner, which compares that text.
   */
  label: string
  /**
   * Steps may share a page. Sales and refunds both show `/pos`, so the preview stays on it from
   * one to the other.
   */
  route: string
  /**
   * Put in front of the label for the phase, as in "🛒 POS Sales & Payments". The category goes
   * without it.
   */
  icon: string
  /** The modules whose results belong to it. */
  modules: readonly string[]
}

/**
 * Takes the modules as one text with a single space between them, which keeps a step on one line
 * of the table. 'workflow_refund workflow_void' becomes two entries.
 */
const step = (id: string, icon: string, label: string, route: string, modules = ''): VisualStep => ({
  id,
  label,
  route,
  icon,
  modules: modules.split(' '),
})

// biome-ignore format: one row a line reads as the table that it is.
export const VISUAL_SIMULATION_STEPS: readonly VisualStep[] = [
  step('schema', '🔍', 'Schema Audit', '/dashboard', 'schema_audit data_population data_integrity relationships navigation ui_routes'),
  step('permissions', '🔐', 'Permissions & RLS Audit', '/dashboard?tab=users', 'permissions workflow_permissions_deep workflow_user_mgmt'),
  step('entity_lifecycle', '🏗️', 'Create Demo Entities', '/dashboard?tab=clients', 'entity_lifecycle'),
  step('products', '📦', 'Create Products & Stock', '/dashboard?tab=products', 'workflow_products workflow_stock workflow_labels workflow_barcode_deep'),
  step('grv_po', '🚚', 'GRV & Purchase Orders', '/dashboard?tab=grv', 'workflow_supplier workflow_grv workflow_po'),
  step('recipes_production', '👨‍🍳', 'Recipes & Production', '/dashboard?tab=recipes', 'workflow_recipe workflow_production'),
  step('sales', '🛒', 'POS Sales & Payments', '/pos', 'workflow_sale workflow_pos_features'),
  step('refunds_voids', '↩️', 'Refunds & Voids', '/pos', 'workflow_refund workflow_void'),
  step('loyalty', '💎', 'Loyalty & Patrons', '/dashboard?tab=patrons', 'workflow_patron workflow_subscription workflow_promotions'),
  step('stock_ops', '📊', 'Stock Ops (Transfer, Count, Waste)', '/dashboard?tab=stock', 'workflow_stock_issue workflow_wastage workflow_stock_adj workflow_transfers workflow_stocktakes stock_integrity'),
  step('day_end', '🌙', 'Day-End & Cash-Up', '/dashboard?tab=cash-register', 'day_end workflow_cashup_deep'),
  step('advanced', '🎫', 'Modifiers, Vouchers, Reservations', '/dashboard?tab=vouchers'),
  step('governance', '📋', 'Governance & Compliance', '/dashboard?tab=pricing', 'workflow_governance business_rules crud_audit event_system governance'),
  step('finance', '💰', 'Finance & GL Audit', '/dashboard?tab=finance', 'workflow_gp_analysis workflow_finance_ext finance'),
  step('security', '🛡️', 'Security & Auth Tests', '/dashboard?tab=security-log', 'workflow_security workflow_auth security'),
  step('security_pentest', '🔓', 'Security Penetration Tests', '/dashboard?tab=security-log'),
  step('multi_franchisee', '🏢', 'Multi-Franchisee Finance', '/dashboard?tab=finance'),
  step('accounting_deep', '📒', 'Accounting Deep-Dive', '/dashboard?tab=finance'),
  step('backup_restore', '💾', 'Backup & Restore Recovery', '/dashboard?tab=backups'),
  step('auto_fix', '🔧', '🔧 Auto-Fix Detected Issues', '/dashboard', 'auto_fix'),
  step('auto_fix_retest', '🔄', '🔄 Re-Test After Fixes', '/dashboard', 'auto_fix_retest'),
  step('cleanup', '🧹', 'Demo Data Cleanup', '/dashboard?tab=robot', 'cleanup'),
  step('report', '📄', 'Generate PDF & Email Report', '/dashboard'),
]

/** Whatever belongs nowhere else. */
const OTHERS = VISUAL_SIMULATION_STEPS.find(({ id }) => id === 'advanced')!

/**
 * Compares whole names, so `workflow_stock` belongs to the products and `workflow_stock_adj` to
 * the stock operations. The first step that lists a module wins, and a module that no step lists
 * goes to `advanced`, so each result has a place in the replay. What comes back is the entry of
 * the table itself and not a copy, which `minutesFor` relies on when it compares two steps.
 */
export const stepOf = (module: string): VisualStep =>
  VISUAL_SIMULATION_STEPS.find(({ modules }) => modules.includes(module)) ?? OTHERS
