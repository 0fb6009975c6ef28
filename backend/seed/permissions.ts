/**
 * Turns blocks of text into lists of permission names and combines them into GRANTS, which gives
 * the permissions of each role. Trimming comes before splitting because the blocks begin with a
 * line break, which would otherwise yield an empty name. The groups overlap, so MANAGER passes
 * through a Set; seedPeople writes one row per name and would otherwise write some twice. The
 * other roles join their lists without that step, so a name added to a group must not already be
 * among their extras.
 */
const words = (text: string) => text.trim().split(/\s+/)

/**
 * Waiters get this list too. All eight names are also in SUPERVISOR, but nothing enforces that: a
 * name added here has to be added there as well if supervisors are to keep everything a cashier
 * has.
 */
export const CASHIER = words(`
  pos_access process_payment send_order print_bill do_loyalty_check change_own_password print_waiter_report
  kds_bump_item`)

/**
 * A name added here reaches branch users, branch and regional managers, and the shift leader
 * template in the people seed.
 */
export const SUPERVISOR = words(`
  pos_access save_open_invoice open_saved_invoice clear_all_items open_drawer_after_sale process_payment
  discount_invoice discount_product give_staff_discount change_payment_method print_bill_before_order print_bill
  reprint_slip remove_open_invoice_items void_transactions send_order resend_order return_item print_waiter_report
  edit_float cash_off clock_staff change_till_user do_loyalty_check change_own_password view_stock_database
  do_blind_cashup transfer_invoice kds_bump_item kds_cancel_item`)

const PRODUCTS = words(`
  manage_products change_stock_categories view_stock_database add_edit_product_details change_qty move_stock
  add_edit_stock_codes view_stock_sold delete_products edit_delete_received_goods edit_goods_received
  cost_adjust_over_5pct do_stocktake correct_completed_stocktake process_stocktake view_variance_reports`)

const FINANCE = words(`
  manage_finance view_backoffice enter_petty_cash view_income_statement view_graphs view_analytics`)

/**
 * Both HR roles share this very array, so changing it for one in place would change it for the
 * other. Three of its names are in SUPERVISOR as well.
 */
const STAFF = words(`
  manage_staff adjust_clock_times clock_staff change_till_user bypass_biometrics analyse_staff add_edit_staff
  change_own_password pay_staff view_edit_wages`)

/** Everything that a branch needs; users, branches, terminals and settings stay with head office. */
const MANAGER = [
  ...new Set([
    ...SUPERVISOR,
    ...PRODUCTS,
    ...FINANCE,
    ...STAFF,
    ...words(`
      credit_sale open_drawer_anytime save_quote save_proforma setup_cashregister exit_pos add_service_charge
      allow_room_charge reopen_closed_invoice override_max_discount view_invoices_backoffice
      override_negative_qty allow_custom_discount apply_price_level allow_selling_via_lookup access_all_buttons
      add_no_charge add_service_charge_item rename_item_sold do_client_sale allocate_zero_price count_stock_pos
      sell_miscellaneous voucher_gift_card remove_after_send pay_outs manage_customers adjust_price_in_pos
      receive_pos_payment back_office_payment add_edit_patron_details global_admin_support
      global_admin_remote_control view_patron_app_global manage_patron_app_global manage_patron_app_settings
      manage_patron_app_wallets manage_patron_app_orders manage_patron_app_notifications
      manage_patron_app_rollout manage_kitchen_stations manage_menu_distribution set_product_of_day
      view_firearms_register manage_firearms_register certify_firearms_register override_firearms_block`),
  ]),
]

/** Platform and company administrators need no grants. */
export const GRANTS: Record<string, string[]> = {
  regional_manager: MANAGER,
  branch_manager: MANAGER,
  brand_manager: [...PRODUCTS, 'manage_menu_distribution', 'view_analytics', 'change_own_password'],
  finance_manager: [...FINANCE, 'pay_outs', 'change_own_password'],
  hr_admin: STAFF,
  hr_manager: STAFF,
  branch_user: SUPERVISOR,
  cashier: CASHIER,
  waiter: CASHIER,
  kitchen_user: ['kds_bump_item', 'kds_cancel_item', 'change_own_password'],
}
