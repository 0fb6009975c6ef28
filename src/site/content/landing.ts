/*
 * Keeps the wording of a marketing page as plain arrays: selling points, cards, trades, set-up
 * steps and a sample booking. Nothing is computed or fetched here and there is no markup, so a
 * change of wording is a change of data. Icons are stored as components, not as drawn elements,
 * which leaves size and class to whoever renders them. The sample journal is balanced by hand:
 * 114.00 / 1.15 gives 99.13 of sales, the remaining 14.87 is VAT, and the two credits add up to
 * the debit.
 */
import {
  BookOpenCheck,
  Building2,
  Clock3,
  Coffee,
  CreditCard,
  FileText,
  HeartHandshake,
  Landmark,
  type LucideIcon,
  PackageSearch,
  Printer,
  Receipt,
  Rocket,
  ShoppingBasket,
  Store,
  Users,
  UtensilsCrossed,
  Wallet,
  Zap,
} from 'lucide-react'
import { INDUSTRY_PHOTOS } from '@/core/site/brand'

/**
 * The text is called statement here but label in TRUST_STRIP_ITEMS, so the two lists can't be
 * swapped without changing the code that reads them.
 */
export const VALUE_POINTS: { icon: LucideIcon; statement: string }[] = [
  { icon: Printer, statement: 'Till → kitchen printer → payment in one flow' },
  { icon: PackageSearch, statement: 'Live inventory & stock variance alerts' },
  { icon: Rocket, statement: 'Set up remotely, trading same week' },
]

/**
 * The length of the trial is plain text in the last entry. No constant in this module feeds it, so
 * a new length has to be typed in here.
 */
export const TRUST_STRIP_ITEMS: { icon: LucideIcon; label: string }[] = [
  { icon: Store, label: 'Multi-Store Ready' },
  { icon: Landmark, label: 'Full Finance Module' },
  { icon: Users, label: 'Customer Accounts' },
  { icon: HeartHandshake, label: 'Loyalty + CRM' },
  { icon: Building2, label: 'Franchise Governance' },
  { icon: Clock3, label: '14-Day Free Trial' },
]

/**
 * The colors are Tailwind gradient stops, which show nothing until the element also has a gradient
 * background class. Write the class names out in full: Tailwind finds them by scanning the source
 * text, and a name pieced together at run time gets no style.
 */
export const LAUNCH_CARDS: { icon: LucideIcon; title: string; text: string; color: string }[] = [
  {
    icon: CreditCard,
    title: 'Charge to Account',
    text: 'Patrons buy on credit at the till, and their balance is right at once.',
    color: 'from-sky-500 to-blue-700',
  },
  {
    icon: FileText,
    title: 'Full Statements',
    text: 'PDF statements with every charge, every payment and the running balance.',
    color: 'from-violet-500 to-indigo-700',
  },
  {
    icon: Wallet,
    title: 'Payment Allocation',
    text: 'Record payments against accounts, however they were made.',
    color: 'from-emerald-500 to-teal-700',
  },
  {
    icon: Receipt,
    title: 'Debtors Ageing',
    text: '30, 60 and 90 days: see who owes what, and for how long.',
    color: 'from-amber-500 to-orange-700',
  },
  {
    icon: BookOpenCheck,
    title: 'GL Auto-Posting',
    text: 'Every charge and payment creates balanced journal entries.',
    color: 'from-rose-500 to-pink-700',
  },
]

/** A charge of R114.00 with 15% VAT in it. */
export const SAMPLE_JOURNAL = [
  { account: 'Dr Accounts Receivable', amount: 'R114.00', isDebit: true },
  { account: 'Cr Sales Revenue', amount: 'R99.13' },
  { account: 'Cr VAT Output', amount: 'R14.87' },
]

export const INDUSTRY_PROFILES: {
  /**
   * Separate from the label, so that a label can be reworded while the id stays the same. It has
   * to differ between profiles.
   */
  id: string
  label: string
  icon: LucideIcon
  /**
   * Picked by hand, because the keys of INDUSTRY_PHOTOS are not the ids used here: restaurant
   * takes kitchen and coffee takes cafe.
   */
  photo: string
  description: string
  features: string[]
}[] = [
  {
    id: 'restaurant',
    label: 'Restaurants',
    icon: UtensilsCrossed,
    photo: INDUSTRY_PHOTOS.kitchen,
    description: 'Full-service dining, from the first drink to the last split bill.',
    features: [
      'Floor plans and table management',
      'Course firing and kitchen display',
      'Split bills and merged tabs',
      'Waiter commissions and tips',
      'Charging to customer accounts',
    ],
  },
  {
    id: 'qsr',
    label: 'Quick Service',
    icon: Zap,
    photo: INDUSTRY_PHOTOS.qsr,
    description: 'Orders as fast as your queue, with a screen made for speed.',
    features: [
      'Speed-tuned order screen',
      'Combo and meal-deal builder',
      'Customer display',
      'Drive-through queue',
      'Customer accounts and loyalty',
    ],
  },
  {
    id: 'coffee',
    label: 'Coffee & Bakery',
    icon: Coffee,
    photo: INDUSTRY_PHOTOS.cafe,
    description: 'Every milk, size and extra in two taps, and a stamp for the regulars.',
    features: [
      'Modifiers for milk, size and extras',
      'Loyalty points and vouchers',
      'Recipe costing per cup',
      'Accounts for your regulars',
      'Financial reporting',
    ],
  },
  {
    id: 'retail',
    label: 'Retail & Butchery',
    icon: ShoppingBasket,
    photo: INDUSTRY_PHOTOS.butchery,
    description: 'Scan, weigh and sell, with stock that adds up from the case to the unit.',
    features: [
      'Barcode and PLU scanning',
      'Cascading units, from case to unit',
      'Customer credit accounts',
      'Supplier orders and receiving',
      'Integrated finance',
    ],
  },
]

/**
 * The step numbers are strings, which keeps their leading zero. They aren't derived from the
 * position in the array, so a step put in between means renumbering those after it.
 */
export const SETUP_STEPS = [
  {
    step: '01',
    title: 'Sign Up & Configure',
    text: 'Open your account, describe your business, and add branches and user roles.',
  },
  {
    step: '02',
    title: 'Build Your Menu',
    text: 'Enter products, prices, modifiers and combos, and lay out the till.',
  },
  {
    step: '03',
    title: 'Set Up Your Floor',
    text: 'Draw your tables and connect kitchen stations, printers and cash registers.',
  },
  {
    step: '04',
    title: 'Start Selling',
    text: 'Go live, take orders and payments, and watch the figures come in.',
  },
]
