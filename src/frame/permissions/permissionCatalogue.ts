/** Everything that somebody may be allowed to do, in the order in which editors show it. */
export const PERMISSION_CATALOGUE = [
  {
    key: 'pos_general',
    label: 'POS General',
    permissions: [
      { value: 'pos_access', label: 'Access POS' },
      { value: 'save_open_invoice', label: 'Save Open Invoice' },
      { value: 'open_saved_invoice', label: 'Open Saved Invoice' },
      { value: 'credit_sale', label: 'Credit Sale' },
      { value: 'clear_all_items', label: 'Clear All Items' },
      { value: 'open_drawer_after_sale', label: 'Open Drawer After Sale' },
      { value: 'open_drawer_anytime', label: 'Open Drawer Anytime' },
      { value: 'save_quote', label: 'Save Quote' },
      { value: 'save_proforma', label: 'Save Pro-forma' },
      { value: 'setup_cashregister', label: 'Setup Cash Register' },
      { value: 'exit_pos', label: 'Exit POS' },
      { value: 'add_service_charge', label: 'Add Service Charge' },
      { value: 'transfer_invoice', label: 'Transfer Invoice' },
      { value: 'process_payment', label: 'Process Payment' },
      { value: 'allow_room_charge', label: 'Allow Room Charge' },
      { value: 'reopen_closed_invoice', label: 'Re-open Closed Invoice' },
      { value: 'discount_invoice', label: 'Discount Invoice' },
      { value: 'discount_product', label: 'Discount Product' },
      { value: 'give_staff_discount', label: 'Give Staff Discount' },
      { value: 'override_max_discount', label: 'Override Max Discount' },
      { value: 'view_invoices_backoffice', label: 'View Invoices (Back Office)' },
      { value: 'change_payment_method', label: 'Change Payment Method' },
      { value: 'override_negative_qty', label: 'Override Negative Qty' },
      { value: 'allow_custom_discount', label: 'Allow Custom Discount' },
      { value: 'do_loyalty_check', label: 'Do Loyalty Check' },
      { value: 'apply_price_level', label: 'Apply Price Level (Tier Pricing)' },
      { value: 'allow_selling_via_lookup', label: 'Allow Selling via Lookup' },
      { value: 'access_all_buttons', label: 'Access All Buttons' },
      { value: 'add_no_charge', label: 'Add No Charge' },
      { value: 'add_service_charge_item', label: 'Add Service Charge Item' },
      { value: 'rename_item_sold', label: 'Rename Item Sold' },
      { value: 'do_client_sale', label: 'Do Client Sale' },
      { value: 'allocate_zero_price', label: 'Allocate Zero Price' },
      { value: 'count_stock_pos', label: 'Count Stock in POS' },
      { value: 'sell_miscellaneous', label: 'Sell Miscellaneous' },
      { value: 'do_blind_cashup', label: 'Do Blind Cash Up' },
      { value: 'voucher_gift_card', label: 'Voucher / Gift Card' },
    ],
  },
  {
    key: 'pos_edit_print',
    label: 'POS Edit & Print',
    permissions: [
      { value: 'print_bill_before_order', label: 'Print Bill Before Order' },
      { value: 'print_bill', label: 'Print Bill' },
      { value: 'reprint_slip', label: 'Reprint Slip' },
      { value: 'remove_open_invoice_items', label: 'Remove Open Invoice Items' },
      { value: 'remove_after_send', label: 'Remove After Send' },
      { value: 'void_transactions', label: 'Void Transactions' },
      { value: 'send_order', label: 'Send Order' },
      { value: 'resend_order', label: 'Resend Order' },
      { value: 'return_item', label: 'Return Item' },
      { value: 'print_waiter_report', label: 'Print Waiter Report' },
    ],
  },
  {
    key: 'cash_off',
    label: 'Cash Off',
    permissions: [
      { value: 'edit_float', label: 'Edit Float' },
      { value: 'cash_off', label: 'Cash Off' },
      { value: 'view_edit_wages', label: 'View/Edit Wages' },
      { value: 'pay_outs', label: 'Pay Outs' },
    ],
  },
  {
    key: 'staff',
    label: 'Staff',
    permissions: [
      { value: 'manage_staff', label: 'Manage Staff' },
      { value: 'adjust_clock_times', label: 'Adjust Clock Times' },
      { value: 'clock_staff', label: 'Clock Staff' },
      { value: 'change_till_user', label: 'Change Till User' },
      { value: 'bypass_biometrics', label: 'Bypass Biometrics' },
      { value: 'analyse_staff', label: 'Analyse Staff' },
      { value: 'add_edit_staff', label: 'Add/Edit Staff' },
      { value: 'change_own_password', label: 'Change Own Password' },
      { value: 'pay_staff', label: 'Pay Staff' },
    ],
  },
  {
    key: 'clients',
    label: 'Clients / Patrons',
    permissions: [
      { value: 'manage_customers', label: 'Manage Customers' },
      { value: 'adjust_price_in_pos', label: 'Adjust Price in POS' },
      { value: 'receive_pos_payment', label: 'Receive POS Payment' },
      { value: 'back_office_payment', label: 'Back Office Payment' },
      { value: 'add_edit_patron_details', label: 'Add/Edit Patron Details' },
    ],
  },
  {
    key: 'product_database',
    label: 'Product Database',
    permissions: [
      { value: 'manage_products', label: 'Manage Products' },
      { value: 'change_stock_categories', label: 'Change Stock Categories' },
      { value: 'view_stock_database', label: 'View Stock Database' },
      { value: 'add_edit_product_details', label: 'Add/Edit Product Details' },
      { value: 'change_qty', label: 'Change Qty' },
      { value: 'move_stock', label: 'Move Stock' },
      { value: 'add_edit_stock_codes', label: 'Add/Edit Stock Codes' },
      { value: 'view_stock_sold', label: 'View Stock Sold' },
      { value: 'delete_products', label: 'Delete Products' },
      { value: 'edit_delete_received_goods', label: 'Edit/Delete Received Goods' },
      { value: 'edit_goods_received', label: 'Edit Goods Received' },
      { value: 'cost_adjust_over_5pct', label: 'Cost Adjust Over 5%' },
      { value: 'do_stocktake', label: 'Do Stocktake' },
      { value: 'correct_completed_stocktake', label: 'Correct Completed Stocktake' },
      { value: 'process_stocktake', label: 'Process Stocktake' },
      { value: 'view_variance_reports', label: 'View Variance Reports' },
    ],
  },
  {
    key: 'financial',
    label: 'Financial',
    permissions: [
      { value: 'manage_finance', label: 'Manage Finance' },
      { value: 'view_backoffice', label: 'View Back Office' },
      { value: 'enter_petty_cash', label: 'Enter Petty Cash' },
      { value: 'view_income_statement', label: 'View Income Statement' },
      { value: 'view_graphs', label: 'View Graphs' },
    ],
  },
  {
    key: 'global_admin_support',
    label: 'Global Admin Support',
    permissions: [
      { value: 'global_admin_support', label: 'Access Offline POS Review' },
      {
        value: 'global_admin_remote_control',
        label: 'Remote-control unattended devices (Kiosk / Customer Display)',
      },
    ],
  },
  {
    key: 'patron_app',
    label: 'Patron App (Branch)',
    permissions: [
      { value: 'view_patron_app_global', label: 'View Patron App' },
      { value: 'manage_patron_app_global', label: 'Manage Patron App' },
      { value: 'manage_patron_app_settings', label: 'Manage Patron App Settings' },
      { value: 'manage_patron_app_wallets', label: 'Manage Patron App Wallets' },
      { value: 'manage_patron_app_orders', label: 'Manage Patron App Orders' },
      { value: 'manage_patron_app_notifications', label: 'Manage Patron App Notifications' },
      { value: 'manage_patron_app_rollout', label: 'Manage Patron App Rollout' },
    ],
  },
  {
    key: 'kitchen',
    label: 'Kitchen / KDS',
    permissions: [
      { value: 'kds_bump_item', label: 'Bump KDS Item (Start / Complete)' },
      { value: 'kds_cancel_item', label: 'Cancel KDS Item' },
      { value: 'manage_kitchen_stations', label: 'Manage Kitchen Stations' },
    ],
  },
  {
    key: 'other',
    label: 'Other',
    permissions: [
      { value: 'manage_users', label: 'Manage Users' },
      { value: 'manage_branches', label: 'Manage Branches' },
      { value: 'manage_menu_distribution', label: 'Manage Menu Distribution (Franchisor)' },
      { value: 'manage_terminals', label: 'Manage Terminals' },
      { value: 'view_analytics', label: 'View Analytics' },
      { value: 'manage_settings', label: 'Manage Settings' },
      { value: 'edit_program_options', label: 'Edit Program Options' },
      { value: 'set_product_of_day', label: 'Set Product of Day' },
    ],
  },
  {
    key: 'firearms_compliance',
    label: 'Firearms Compliance',
    permissions: [
      { value: 'view_firearms_register', label: 'View Firearms Register' },
      { value: 'manage_firearms_register', label: 'Manage Firearms Register' },
      { value: 'certify_firearms_register', label: 'Certify Firearms Register' },
      { value: 'override_firearms_block', label: 'Override Firearms Block' },
    ],
  },
] as const

/**
 * The union of all permission values, read off the catalogue: the first `[number]` stands for any
 * group, the second for any permission in it. `pay_staff` is therefore a key, while `staff`, which
 * names only a group, is not. This rests on the `as const` above, without which every value would
 * widen to `string` and a misspelt key would compile. A new entry in the catalogue joins the union
 * by itself, and removing or renaming one makes the lists below fail to compile wherever they
 * still use it.
 */
export type PermissionKey = (typeof PERMISSION_CATALOGUE)[number]['permissions'][number]['value']

/**
 * The catalogue flattened once when the module loads, group after group, so it runs from
 * `pos_access` to `override_firearms_block`. Nothing removes duplicates: a value entered under two
 * groups would stand here twice, and also in the templates made from this list. The `admin`
 * template hands out this very array, while `manager` gets a filtered copy, so a change made in
 * place would alter both the full list and the administrator's template. It has to stand above
 * `ROLE_TEMPLATES`, which reads it while the module is still loading.
 */
export const ALL_PERMISSION_KEYS: readonly PermissionKey[] = PERMISSION_CATALOGUE.flatMap(({ permissions }) =>
  permissions.map(({ value }) => value),
)

/**
 * The shape that `satisfies` holds every entry of `ROLE_TEMPLATES` to. Because the object is
 * checked that way and not annotated, its own keys stay known: `ROLE_TEMPLATES.cashier` compiles
 * and a misspelt role does not, whereas a plain `Record<string, RoleTemplate>` would accept any
 * name. The check also has the strings written straight into a template, as in `cashier`, compared
 * with `PermissionKey`.
 */
export interface RoleTemplate {
  /**
   * Free text for people to read. The type does not tie it to the key under which the template
   * stands, so renaming one leaves the other as it was.
   */
  name: string
  /**
   * Written by hand and not derived from the permissions, so it has to be reworded when a list
   * changes its character. The supervisor's text, for example, speaks of cash management, which
   * holds only as long as `edit_float` and `cash_off` are in that list.
   */
  description: string
  /**
   * Readonly because templates share arrays with the constants of this module: `admin` holds
   * `ALL_PERMISSION_KEYS` itself and `supervisor` holds `SUPERVISOR`. Whoever lets a user add or
   * remove permissions has to start from a copy. The order carries no meaning across templates:
   * `manager` and `admin` follow the catalogue, while `cashier` and `supervisor` have an order of
   * their own, so compare them as sets and not place by place.
   */
  permissions: readonly PermissionKey[]
}

/**
 * Picked one by one, so a new permission in the catalogue does not reach supervisors until it is
 * added here. The manager's template works the other way round: it takes everything except
 * `NOT_FOR_MANAGERS`, and a new key goes to managers at once unless it is listed there. As the
 * lists stand, each role includes the one before it: all eight keys of the cashier are here, and
 * none of these is kept from managers. Nothing enforces that, so a key given to cashiers has to be
 * added here by hand too.
 */
const SUPERVISOR: PermissionKey[] = [
  'pos_access',
  'save_open_invoice',
  'open_saved_invoice',
  'clear_all_items',
  'open_drawer_after_sale',
  'process_payment',
  'discount_invoice',
  'discount_product',
  'give_staff_discount',
  'change_payment_method',
  'print_bill_before_order',
  'print_bill',
  'reprint_slip',
  'remove_open_invoice_items',
  'void_transactions',
  'send_order',
  'resend_order',
  'return_item',
  'print_waiter_report',
  'edit_float',
  'cash_off',
  'clock_staff',
  'change_till_user',
  'do_loyalty_check',
  'change_own_password',
  'view_stock_database',
  'do_blind_cashup',
  'transfer_invoice',
  'kds_bump_item',
  'kds_cancel_item',
]

/** What is set up in head office. */
const NOT_FOR_MANAGERS: PermissionKey[] = [
  'manage_users',
  'manage_settings',
  'edit_program_options',
  'manage_branches',
  'manage_terminals',
]

/** What editors offer to begin with, in their order. A company's own variants are rows of `permission_templates`. */
export const ROLE_TEMPLATES = {
  cashier: {
    name: 'Cashier',
    description: 'Basic POS access for processing sales',
    permissions: [
      'pos_access',
      'process_payment',
      'send_order',
      'print_bill',
      'do_loyalty_check',
      'change_own_password',
      'print_waiter_report',
      'kds_bump_item',
    ],
  },
  supervisor: {
    name: 'Supervisor',
    description: 'POS operations plus overrides and cash management',
    permissions: SUPERVISOR,
  },
  manager: {
    name: 'Manager',
    description: 'Full branch operations including stock and staff management',
    permissions: ALL_PERMISSION_KEYS.filter((key) => !NOT_FOR_MANAGERS.includes(key)),
  },
  admin: { name: 'Admin', description: 'Full system access', permissions: ALL_PERMISSION_KEYS },
} satisfies Record<string, RoleTemplate>
