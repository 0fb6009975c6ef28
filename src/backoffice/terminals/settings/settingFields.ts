import type { Json } from '@/core/database.types'

export type SettingValue = string | number | boolean

interface SettingField {
  name: string
  /** The built-in value. Its type says which control the field has. */
  initial: SettingValue
  /** Absent for what nobody edits here yet. */
  label?: string
  placeholder?: string
  options?: readonly { value: string; label: string }[]
}

export interface SettingSection {
  name: string
  tab?: string
  title?: string
  /** In the order in which they are shown. */
  fields: readonly SettingField[]
}

const field = (
  name: string,
  initial: SettingValue,
  label?: string,
  more: Partial<SettingField> = {},
): SettingField => ({ name, initial, label, ...more })

const text = (name: string, initial: SettingValue, label: string) =>
  field(name, initial, label, { placeholder: String(initial) })

export const TERMINAL_MODES = [
  { value: 'pos', label: 'Point of Sale (normal)' },
  { value: 'lookup', label: 'Lookup only (price check)' },
]

/** All that is kept for a terminal, by sections as they are stored. */
export const SETTING_SECTIONS: readonly SettingSection[] = [
  {
    name: 'terminal_mode',
    fields: [field('mode', 'pos', 'Terminal Mode', { options: TERMINAL_MODES })],
  },
  {
    name: 'setup_options',
    tab: 'General Setup',
    title: 'General Setup Options',
    fields: [
      field('force_table_selection', false, 'Force Table Selection'),
      field('auto_print_receipt', true, 'Auto Print Receipt'),
      field('require_customer_for_credit', true, 'Require Customer for Credit Sales'),
      field('allow_zero_price', false, 'Allow Zero Price Items'),
      field('require_reason_for_void', true, 'Require Reason for Void'),
      field('require_reason_for_discount', false, 'Require Reason for Discount'),
      field('show_stock_on_hand', true, 'Show Stock on Hand'),
      field('enable_modifier_prompts', true, 'Enable Modifier Prompts'),
      field('enable_upsell_prompts', false, 'Enable Upsell Prompts'),
      field('allow_split_bills', true, 'Allow Split Bills'),
      field('allow_merge_tables', true, 'Allow Merge Tables'),
      field('enable_course_firing', false, 'Enable Course Firing'),
      field('require_covers_count', false, 'Require Covers Count'),
      field('show_product_images', true, 'Show Product Images'),
      field('enable_barcode_scanner', true, 'Enable Barcode Scanner'),
      field('scan_only_mode', false, 'Scan-Only Mode (hide product grid, barcode/PLU entry only)'),
      field('enable_kitchen_print', true, 'Enable Kitchen Print'),
      field('enable_bar_print', false, 'Enable Bar Print'),
      field('auto_close_after_payment', true, 'Auto Close After Payment'),
      field('confirm_before_send', true, 'Confirm Before Send'),
      field('allow_partial_payment', true, 'Allow Partial Payment'),
      field('enable_tips', true, 'Enable Tips'),
      field('tip_as_percentage', true, 'Tip as Percentage'),
      text('default_tip_percentages', '5,10,15', 'Default Tip %'),
    ],
  },
  {
    name: 'receipt',
    tab: 'Receipt',
    title: 'Receipt & Printing',
    fields: [
      field('printer_type', 'thermal_80mm', 'Printer Type', {
        options: [
          { value: 'thermal_80mm', label: 'Thermal 80mm' },
          { value: 'thermal_58mm', label: 'Thermal 58mm' },
          { value: 'a4_laser', label: 'A4 Laser' },
        ],
      }),
      field('auto_cut', true, 'Auto Cut Paper'),
      field('print_logo', true, 'Print Logo'),
      field('print_barcode', false, 'Print Barcode'),
      field('print_qr_code', false, 'Print QR Code'),
      field('show_vat_breakdown', true, 'Show VAT Breakdown'),
      field('show_payment_details', true, 'Show Payment Details'),
      field('header_lines', '', 'Header Lines'),
      field('footer_lines', 'Thank you for your visit!', 'Footer Lines'),
      text('copies', 1, 'Number of Copies'),
    ],
  },
  {
    name: 'cash_drawer',
    tab: 'Cash Drawer',
    title: 'Cash Drawer',
    fields: [
      field('enabled', true, 'Cash Drawer Enabled'),
      field('open_after_cash_sale', true, 'Open After Cash Sale'),
      field('open_after_card_sale', false, 'Open After Card Sale'),
      text('kick_code', '27,112,0,25,250', 'Kick Code'),
      text('port', 'printer', 'Port'),
    ],
  },
  {
    name: 'pole_display',
    tab: 'Pole Display',
    title: 'Pole Display',
    fields: [
      field('enabled', false, 'Pole Display Enabled'),
      field('model', 'generic', 'Model', {
        options: [
          { value: 'generic', label: 'Generic VFD' },
          { value: 'epson', label: 'Epson' },
          { value: 'partner', label: 'Partner' },
        ],
      }),
      text('port', 'COM1', 'Port'),
      field('welcome_message', 'Welcome!', 'Welcome Message'),
      field('idle_message', '', 'Idle Message'),
    ],
  },
  {
    name: 'scale',
    tab: 'Scale',
    title: 'Scale Integration',
    fields: [
      field('enabled', false, 'Scale Enabled'),
      field('model', 'generic', 'Model', {
        options: [
          { value: 'generic', label: 'Generic' },
          { value: 'teraoka', label: 'Teraoka' },
          { value: 'hisense', label: 'Hisense' },
        ],
      }),
      text('port', 'COM2', 'Port'),
      text('baud_rate', 9600, 'Baud Rate'),
      field('data_bits', 8),
    ],
  },
  {
    name: 'orders',
    tab: 'Orders',
    title: 'Orders & Modifiers',
    fields: [
      field('auto_increment_order', true, 'Auto Increment Order Number'),
      field('reset_daily', true, 'Reset Order Numbers Daily'),
      field('order_prefix', '', 'Order Prefix'),
      field('modifier_mode', 'prompt', 'Modifier Mode', {
        options: [
          { value: 'prompt', label: 'Prompt Always' },
          { value: 'optional', label: 'Optional' },
          { value: 'never', label: 'Never' },
        ],
      }),
      field('auto_send_to_kitchen', false, 'Auto Send to Kitchen'),
      field('group_identical_items', true, 'Group Identical Items'),
    ],
  },
  {
    name: 'cashup',
    tab: 'Cash Up',
    title: 'Cash Up Settings',
    fields: [
      field('force_money_count', true, 'Force Money Count'),
      field('blind_cashup', false, 'Blind Cash Up'),
      field('require_manager_sign_off', false, 'Require Manager Sign-off'),
      field('email_cashup_report', false, 'Email Cash Up Report'),
      field('email_address', '', 'Email Address', { placeholder: 'manager@example.co.za' }),
    ],
  },
  {
    name: 'price_lookup',
    fields: [
      field('show_cost_price', false),
      field('show_stock_on_hand', true),
      field('show_barcode', true),
      field('show_supplier', false),
    ],
  },
  {
    name: 'till_mode',
    fields: [
      field('dedicated_user', false),
      field('require_password_per_sale', false),
      field('auto_lock_timeout', 0),
    ],
  },
  {
    name: 'location',
    tab: 'Location',
    title: 'Location & Stock',
    fields: [
      text('cash_drawer_name', 'Main Till', 'Cash Drawer Name'),
      text('stock_location', 'default', 'Stock Location'),
      field('deduct_from_location', true, 'Deduct Stock from Location'),
    ],
  },
]

export type TerminalSettingsRecord = Record<string, Record<string, Json | undefined>>

export const TERMINAL_SETTINGS_DEFAULTS: Readonly<TerminalSettingsRecord> = Object.fromEntries(
  SETTING_SECTIONS.map(({ name, fields }) => [
    name,
    Object.fromEntries(fields.map(({ name, initial }) => [name, initial])),
  ]),
)

const isSection = (value: unknown): value is Record<string, Json> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** A record that was stored before a field existed still has a value for it. */
export function withDefaults(stored: unknown): TerminalSettingsRecord {
  const sections = isSection(stored) ? stored : {}
  return Object.fromEntries(
    Object.entries(TERMINAL_SETTINGS_DEFAULTS).map(([name, defaults]) => {
      const own = sections[name]
      return [name, { ...defaults, ...(isSection(own) ? own : {}) }]
    }),
  )
}
