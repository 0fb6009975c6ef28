/*
 * Describes the product's features as an ordered list of cards, each with an icon, a title, a
 * sentence, details and a colour. The colours come from five shared gradients that the list goes
 * through in a fixed rotation, so neighbours never look alike. Nothing is computed or rendered
 * here: the entries are constants, and their order is the order of the array.
 */
import {
  ArrowLeftRight,
  BadgeCheck,
  BarChart3,
  Boxes,
  ChefHat,
  ClipboardList,
  CreditCard,
  FileText,
  Fingerprint,
  Landmark,
  type LucideIcon,
  MonitorSmartphone,
  ScanBarcode,
  ShieldCheck,
  Store,
  Users,
  Wallet,
} from 'lucide-react'

/**
 * Everything but the mark for new features is required, so the compiler reports a card that lacks
 * a text, an icon or a colour.
 */
export interface LandingFeature {
  /**
   * The component itself and not an element, so size and classes can be set where it is drawn.
   */
  icon: LucideIcon
  title: string
  desc: string
  /**
   * Each entry has four short phrases at present. The type doesn't demand that number, so a card
   * with more or fewer compiles and may differ in height from its neighbours.
   */
  details: string[]
  /** The gradient of the icon's tile. */
  color: string
  /**
   * Either true or left out; the type has no false. To end the mark, delete the property from the
   * entry.
   */
  isNew?: true
}

/**
 * These are Tailwind classes, written out whole because Tailwind finds class names by scanning the
 * source as text: one joined from parts, such as a colour and a number, would get no styles. They
 * only set the two ends of the gradient; its direction has to come from another class on the same
 * element.
 */
const SKY = 'from-sky-500 to-blue-700'
const GREEN = 'from-emerald-500 to-teal-700'
const ORANGE = 'from-amber-500 to-orange-700'
const ROSE = 'from-rose-500 to-pink-700'
const VIOLET = 'from-violet-500 to-indigo-700'

/**
 * The colours repeat as sky, green, violet, orange, rose, which is not the order in which the
 * constants are declared. The sixth card is sky again, and so is the sixteenth and last. A card
 * put in or taken out in the middle shifts the rotation, so the colours after it need to be moved
 * along, or two neighbours may end up with the same one. The cards marked as new are the eleventh
 * to the fifteenth; the mark is set by hand and doesn't affect the order.
 */
export const LANDING_FEATURES: LandingFeature[] = [
  {
    icon: MonitorSmartphone,
    title: 'Touchscreen POS',
    desc: 'Colour-coded buttons in the order that your counter works in, with modifiers and combos.',
    details: ['Layout designer', 'Modifier pricing', 'Held orders and tabs', 'Barcode and PLU scanning'],
    color: SKY,
  },
  {
    icon: Wallet,
    title: 'Customer Accounts',
    desc: 'Patrons charge to an account, and you always know who owes what.',
    details: ['Credit limits at the till', 'PDF statements', 'Payment allocation', 'Ledger posting'],
    color: GREEN,
  },
  {
    icon: Landmark,
    title: 'Integrated Finance',
    desc: 'A double-entry ledger that the till writes by itself, up to the VAT return.',
    details: ['VAT returns', 'Debtors and creditors', 'Bank reconciliation', 'Financial statements'],
    color: VIOLET,
  },
  {
    icon: Boxes,
    title: 'Cascading Inventory',
    desc: 'Buy by the case and sell by the unit, with the right quantity taken each time.',
    details: [
      'Parent and child units',
      'Goods received against orders',
      'Live stock in each branch',
      'Transfers between branches',
    ],
    color: ORANGE,
  },
  {
    icon: ChefHat,
    title: 'Kitchen Display',
    desc: 'Each order appears at the station that cooks it, at the moment it should.',
    details: ['Course firing', 'Prep tracking', 'Bump bars', 'Colour-coded timers'],
    color: ROSE,
  },
  {
    icon: BarChart3,
    title: 'Live Analytics',
    desc: 'Dashboards that show the day while it is still going on.',
    details: ['Trend charts', 'Product ranking', 'Staff KPIs', 'PDF and CSV exports'],
    color: SKY,
  },
  {
    icon: CreditCard,
    title: 'Flexible Payments',
    desc: 'Cash, card or both, with a cash-up that says at once what is missing.',
    details: ['Split tender and tips', 'Account charges', 'Cash-up with variance alerts', 'Z readings'],
    color: GREEN,
  },
  {
    icon: Store,
    title: 'Multi-Branch Control',
    desc: 'One product master for every store, with room for local prices.',
    details: ['Shared product master', 'Branch price overrides', 'Store health scores', 'Regional grouping'],
    color: VIOLET,
  },
  {
    icon: ArrowLeftRight,
    title: 'Commissary & Transfers',
    desc: 'A central kitchen produces, and branches order from it.',
    details: ['Production with yield', 'Transfer requests', 'Approval and dispatch', 'Delivery notes'],
    color: ORANGE,
  },
  {
    icon: Users,
    title: 'Staff & Commissions',
    desc: 'Hours, sales and commissions of everybody on the floor, worked out for you.',
    details: ['Sales reps', 'Tiered waiter commissions', 'Clock-in attendance', 'Leaderboards'],
    color: ROSE,
  },
  {
    icon: Fingerprint,
    title: 'Serial & Batch Traceability',
    desc: 'Follow every unit from the supplier to the customer who bought it.',
    details: [
      'Serial numbers at receiving',
      'Batches and expiry dates',
      'Signed chain of custody',
      'History of each unit',
    ],
    color: SKY,
    isNew: true,
  },
  {
    icon: FileText,
    title: 'Trade Documents',
    desc: 'From the quote to the credit note, each made from the one before it.',
    details: ['Quotes and sales orders', 'Picking slips', 'Invoices and credit notes', 'Branded A4'],
    color: GREEN,
    isNew: true,
  },
  {
    icon: ClipboardList,
    title: 'Smart Stocktake',
    desc: 'Count while you trade, with as many helpers as you can find.',
    details: [
      'Scoped and blind counts',
      'Remote counting by SMS link',
      'Reads handwritten count sheets',
      'Arithmetic such as 6*12+4',
    ],
    color: VIOLET,
    isNew: true,
  },
  {
    icon: ScanBarcode,
    title: 'Barcodes & Easy GRV',
    desc: 'Scan to sell, and scan to receive, at the same till.',
    details: ['Scan-only till mode', 'Receiving at the till', 'Invoice capture', 'Cost-variance flags'],
    color: ORANGE,
    isNew: true,
  },
  {
    icon: ShieldCheck,
    title: 'Compliance Registers',
    desc: 'Statutory dealer registers that keep themselves, ready for the inspector.',
    details: [
      'Statutory dealer registers',
      'Hash-chained audit trail',
      'Client identifiers',
      'Licence capture',
    ],
    color: ROSE,
    isNew: true,
  },
  {
    icon: BadgeCheck,
    title: 'Works Everywhere',
    desc: 'On the devices you have, with or without a connection.',
    details: [
      'Windows terminals and tablets',
      'Any modern browser',
      'Offline selling with automatic sync',
      'Kiosk and customer display',
    ],
    color: SKY,
  },
]
