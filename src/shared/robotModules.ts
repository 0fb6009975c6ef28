/** A thing that the test robot tries: what it is called, the `module` of its results, and the page on which it lives. */
export interface RobotModule {
  /**
   * Names one row and differs from row to row, which `module` does not: `createclient`,
   * `createbranch` and `createcategory` are three ids over the one module `entity_lifecycle`. A
   * new row needs an id that no other row has, or a lookup by id finds two. For some rows, such as
   * `finance` and `cleanup`, the id and the module are the same word, for others they are not:
   * `dayend` stands beside `day_end`. So one can't be worked out from the other.
   */
  id: string
  /**
   * The short title for people. It is free text and may be reworded, as nothing here is derived
   * from it. Titles can come close to each other, such as `Governance` and `Governance Policies`,
   * or `Permissions Audit` and `Permissions CRUD`, so a row is better told apart by its `id`.
   */
  label: string
  /**
   * One line on what is tried, written by hand. The figures in it are part of the sentence and are
   * not read by the code here: `R25.00 commission (5% of R500 sale)` is right because 500 × 0.05 =
   * 25, but nothing works it out. Whoever changes an amount, a count or a sequence of steps in the
   * test itself has to change this text too, or the table tells something else than the run.
   */
  detail: string
  /**
   * The key that ties a row to its results, and the one field that is collected again below:
   * `ROBOT_MODULE_NAMES` takes it from each row and drops the repeats. A `Set` keeps the place of
   * the first occurrence, so `entity_lifecycle` is listed once, after `permissions` and before
   * `workflow_products`, though three rows carry it. Renaming it in one of those three rows would
   * add a second name and part that row from the results of the other two. Similar names are
   * different keys: `governance` and `workflow_governance` belong to two rows.
   */
  module: string
  /**
   * A path inside the app, beginning with a slash. The dashboard picks its page by the `tab` in
   * the query, as in `/dashboard?tab=grv`, while `/pos`, `/kitchen` and `/auth` are pages of their
   * own and the navigation row has the bare `/dashboard`. It is no key: the first sale, the refund
   * and the void all lead to `/pos`. Tabs are easily mixed up, too, since online orders live under
   * `delivery` and the delivery management under `deliveries`. A tab that is renamed in the
   * dashboard has to be renamed here by hand.
   */
  route: string
  /**
   * Says in words where `route` leads, mostly as an area, an arrow and a page. It is written for
   * the row and not for the route, so one route can have several: `/dashboard?tab=products` is
   * `Client → Products` in one row, `Client → PLU Codes` in another and `Products → Barcode` in a
   * third. Grouping rows by this text therefore gives other groups than grouping them by `route`.
   */
  routeLabel: string
}

/**
 * Takes its values by position, and in another order than the interface has them: `module` comes
 * second, before `label` and `detail`. All six are strings, so two that are swapped still compile,
 * and the row would then look for its results under a title. The object is built by name, which is
 * why the order of the fields doesn't matter there. It has to stand above the table, because the
 * table calls it while the module loads and a `const` can't be used before its line. Rows belong
 * where the day needs them: `schema` opens the table, and `cleanup`, which removes the test data,
 * closes it.
 */
const row = (
  id: string,
  module: string,
  label: string,
  detail: string,
  route: string,
  routeLabel: string,
): RobotModule => ({ id, module, label, detail, route, routeLabel })

/** In the order in which the robot goes through a day. */
// biome-ignore format: one row a line reads as the table that it is.
export const ROBOT_MODULES: readonly RobotModule[] = [
  row('schema', 'schema_audit', 'Schema Audit', 'Verify all 70+ tables exist across 8 categories', '/dashboard?tab=robot', 'Admin → Robot Test'),
  row('population', 'data_population', 'Data Population', 'A company with a branch, a till, people and prices', '/dashboard?tab=clients', 'Admin → Clients'),
  row('integrity', 'data_integrity', 'Data Integrity', 'Rows that lead nowhere, and kept sums that say something else', '/dashboard?tab=users', 'Admin → Users'),
  row('permissions', 'permissions', 'Permissions Audit', 'What the cashier and the neighbour may read and change', '/dashboard?tab=users', 'Admin → Users & Permissions'),
  row('createclient', 'entity_lifecycle', 'Create Client', 'A company of its own, made for the run', '/dashboard?tab=clients', 'Admin → Add Client'),
  row('createbranch', 'entity_lifecycle', 'Create Branch', 'A branch with its till, stock point and book', '/dashboard?tab=branches', 'Admin → Add Branch'),
  row('createcategory', 'entity_lifecycle', 'Create Category', 'A category for the menu', '/dashboard?tab=categories', 'Client → Categories'),
  row('products', 'workflow_products', 'Create Products', '8 menu items (Burger, Fries, Cola, Sauce, Bun, Patty, Wrap, Juice)', '/dashboard?tab=products', 'Client → Products'),
  row('stock', 'workflow_stock', 'Seed Branch Stock', '100 units each × 8 products + min/max levels', '/dashboard?tab=stock', 'Branch → Stock Management'),
  row('supplier', 'workflow_supplier', 'Create Supplier', 'Fresh Foods supplier with contact + payment terms', '/dashboard?tab=creditors', 'Finance → Creditors/Suppliers'),
  row('grv', 'workflow_grv', 'Receive GRV', '4 products × 50 units → stock + GL journal', '/dashboard?tab=grv', 'Operations → GRV'),
  row('po', 'workflow_po', 'Purchase Order', 'Create PO → Send → Approve (3 items × 25 units)', '/dashboard?tab=purchase-orders', 'Operations → Purchase Orders'),
  row('recipe', 'workflow_recipe', 'Build Recipe', 'Classic Burger = Bun + Patty + Sauce + cost/margin calc', '/dashboard?tab=recipes', 'Client → Recipes'),
  row('production', 'workflow_production', 'Run Production', '20 burgers: consume ingredients, verify stock, batch cost', '/dashboard?tab=production', 'Branch → Production'),
  row('patron', 'workflow_patron', 'Register Patron', 'Register a member and find them at the till', '/dashboard?tab=patrons', 'Client → Patrons'),
  row('stockissue', 'workflow_stock_issue', 'Stock Issue', 'Goods taken for the kitchen leave the shelf', '/dashboard?tab=stock-issues', 'Operations → Stock Issues'),
  row('sale1', 'workflow_sale', 'POS Sale #1', 'Dine-in: 4 items × 2 qty → Card + tip + GL + event', '/pos', 'POS Terminal'),
  row('refund', 'workflow_refund', 'Process Refund', 'Refund sale #2 → stock return + GL reversal + event', '/pos', 'POS → Refund'),
  row('void', 'workflow_void', 'Void Sale', 'Void a sale → stock, drawer and ledger as before', '/pos', 'POS → Void'),
  row('wastage', 'workflow_wastage', 'Record Wastage', '5 expired fries + 2 damaged sauce → stock movements', '/dashboard?tab=waste', 'Branch → Waste Tracking'),
  row('stockadj', 'workflow_stock_adj', 'Stock Adjustments', '-3 count variance + +5 recount correction', '/dashboard?tab=stock', 'Branch → Stock Adjustments'),
  row('dayend', 'day_end', 'Day-End Sequence', 'Open session → X-reading → Cash-up → Z-reading → Variance', '/dashboard?tab=cash-register', 'Branch → Cash Register'),
  row('modifiers', 'workflow_modifiers', 'Modifier Groups', 'A group of questions with its answers', '/dashboard?tab=modifiers', 'Client → Modifiers'),
  row('vouchers', 'workflow_vouchers', 'Vouchers', '15% off voucher, 100 uses, 30-day validity', '/dashboard?tab=vouchers', 'Client → Vouchers'),
  row('reservation', 'workflow_reservation', 'Reservation', 'Book table for 4 at 19:00 → confirm → seat', '/dashboard?tab=reservations', 'Branch → Reservations'),
  row('subscription', 'workflow_subscription', 'Subscription', 'What the company pays for the platform', '/dashboard?tab=billing', 'Finance → Billing'),
  row('setmenu', 'workflow_set_menu', 'Set Menu', 'A menu at one price for several courses', '/dashboard?tab=set-menus', 'Client → Set Menus'),
  row('mealtype', 'workflow_meal_type', 'Meal Types', 'Breakfast, lunch and dinner with their hours', '/dashboard?tab=meal-types', 'Client → Meal Types'),
  row('addremove', 'workflow_add_remove', 'Add/Remove Rules', 'What guests may add to a dish or leave out', '/dashboard?tab=products', 'Client → Products'),
  row('plu', 'workflow_plu', 'PLU System', 'A short number that leads to one product', '/dashboard?tab=products', 'Client → PLU Codes'),
  row('stockpoints', 'workflow_stock_points', 'Stock Points', 'Shelf and store room of the branch', '/dashboard?tab=stock-points', 'Branch → Stock Points'),
  row('gpanalysis', 'workflow_gp_analysis', 'GP Analysis', 'Turnover less cost of what was sold', '/dashboard?tab=analytics', 'Analytics → GP Analysis'),
  row('buffet', 'workflow_buffet', 'Buffet Production', 'Portions made for a buffet and what they used', '/dashboard?tab=production', 'Branch → Buffet'),
  row('onlineorders', 'workflow_online_orders', 'Online Orders', 'Lifecycle: Pending → Accept → Ready → Dispatch → Deliver', '/dashboard?tab=delivery', 'Branch → Delivery'),
  row('batchupdate', 'workflow_batch_updates', 'Batch Updates', 'New prices for many products at once', '/dashboard?tab=batch-updates', 'Operations → Batch Updates'),
  row('prepsheet', 'workflow_prep_sheet', 'Prep Sheet', 'What the kitchen has to prepare today', '/dashboard?tab=prep-sheets', 'Operations → Prep Sheets'),
  row('checklist', 'workflow_checklist', 'Shift Checklist', 'Tasks of a shift, ticked by who did them', '/dashboard?tab=checklists', 'Branch → Checklists'),
  row('commission', 'workflow_commission', 'Waiter Commission', 'R25.00 commission (5% of R500 sale)', '/dashboard?tab=commissions', 'Branch → Commissions'),
  row('reorder', 'workflow_reorder', 'Reorder Levels', 'What has fallen below its level is suggested', '/dashboard?tab=reorder-levels', 'Operations → Reorder Levels'),
  row('transfers', 'workflow_transfers', 'Stock Transfers', 'Send → receive; what left one branch came to the other', '/dashboard?tab=transfers', 'Operations → Transfers'),
  row('stocktakes', 'workflow_stocktakes', 'Stocktakes', 'Count → compare → book the difference', '/dashboard?tab=stocktakes', 'Operations → Stocktakes'),
  row('kitchen', 'workflow_kitchen', 'Kitchen Tickets', 'Received → in_progress → ready → completed lifecycle', '/kitchen', 'Kitchen Display'),
  row('support', 'workflow_support', 'Support System', 'A ticket, its answer and its end', '/dashboard?tab=support', 'Support → Tickets'),
  row('terminals', 'workflow_terminals', 'Terminal & Hardware', 'The till signs in, reports and gets its prices', '/dashboard?tab=terminals', 'Branch → Terminals'),
  row('floorplan', 'workflow_floor_plan', 'Floor Plan & Layout', 'Floors, tables and their places', '/dashboard?tab=table-layout', 'Branch → Floor Plan'),
  row('attendance', 'workflow_attendance', 'Attendance & Ops', 'Clock in and out', '/dashboard?tab=attendance', 'Branch → Attendance'),
  row('govpolicies', 'workflow_governance', 'Governance Policies', 'Price policies of head office', '/dashboard?tab=pricing', 'Governance → Pricing'),
  row('finext', 'workflow_finance_ext', 'Finance Extended', 'VAT, takings and bank accounts of the day', '/dashboard?tab=finance', 'Finance → Extended'),
  row('promos', 'workflow_promotions', 'Promotions & Loyalty', 'Points, stamps and promotions', '/dashboard?tab=promotions', 'Client → Promotions'),
  row('security', 'workflow_security', 'Security & Audit', 'Strangers are refused at every door', '/dashboard?tab=security-log', 'Admin → Security'),
  row('auth', 'workflow_auth', 'Auth & Users', 'Sign-in with right and wrong passwords', '/auth', 'Auth → Profiles'),
  row('labels', 'workflow_labels', 'Barcode & Labels', 'Labels with barcode and price', '/dashboard?tab=labels', 'Products → Labels'),
  row('posfeatures', 'workflow_pos_features', 'POS Deep Features', 'Hold, fetch and split a bill', '/pos', 'POS → Split/Hold/Tab'),
  row('permdeep', 'workflow_permissions_deep', 'Permissions CRUD', 'Give a right, use it, take it away', '/dashboard?tab=users', 'Admin → Permissions'),
  row('moddeep', 'workflow_modifiers_deep', 'Modifier Sale Test', 'A sale with answers that cost extra', '/pos', 'POS → Modifiers'),
  row('tableops', 'workflow_table_ops', 'Table Operations', 'Open a table, move it, pay it', '/dashboard?tab=table-layout', 'Branch → Tables'),
  row('cashupdeep', 'workflow_cashup_deep', 'Cash Register Deep', 'Payouts, drops and the expected cash', '/dashboard?tab=cash-register', 'Branch → Cash-Up'),
  row('barcodedeep', 'workflow_barcode_deep', 'Barcode & PLU Deep', 'A barcode belongs to one product', '/dashboard?tab=products', 'Products → Barcode'),
  row('deliverydeep', 'workflow_delivery_deep', 'Delivery Management', 'Orders on their way to a guest', '/dashboard?tab=deliveries', 'Branch → Deliveries'),
  row('usermgmt', 'workflow_user_mgmt', 'User & Role Mgmt', 'Hire, change and dismiss people', '/dashboard?tab=users', 'Admin → User Mgmt'),
  row('relationships', 'relationships', 'Entity Relationships', 'Every key leads to a row of the same company', '/dashboard?tab=clients', 'Admin → Entity Map'),
  row('businessrules', 'business_rules', 'Business Rules', 'What the backend has to refuse', '/dashboard?tab=governance', 'Governance → Rules'),
  row('crudaudit', 'crud_audit', 'CRUD Audit', 'Create, read, change and delete, each on record', '/dashboard?tab=audit', 'Admin → Audit Trail'),
  row('finance', 'finance', 'Finance Audit', 'Every journal balances, and accounts equal their entries', '/dashboard?tab=finance', 'Finance → Dashboard'),
  row('stockcheck', 'stock_integrity', 'Stock Integrity', 'Stock on hand equals its movements', '/dashboard?tab=stock', 'Branch → Stock Check'),
  row('events', 'event_system', 'Event System', 'What the business does leaves its events', '/dashboard?tab=events', 'Admin → Events'),
  row('governance', 'governance', 'Governance', 'What stores may change of head office’s', '/dashboard?tab=governance', 'Governance → Compliance'),
  row('navigation', 'navigation', 'Navigation', '10 routes + 60+ dashboard tabs verified', '/dashboard', 'Dashboard → All Tabs'),
  row('cleanup', 'cleanup', 'Cleanup', 'Remove all test data (reverse dependency order)', '/dashboard?tab=robot', 'Admin → Cleanup'),
]

/** Several rows may show the results of one module. */
export const ROBOT_MODULE_NAMES: readonly string[] = [...new Set(ROBOT_MODULES.map(({ module }) => module))]
