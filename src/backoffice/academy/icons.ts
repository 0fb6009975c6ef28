import {
  BarChart3,
  BookOpen,
  Building2,
  ChefHat,
  CircleQuestionMark,
  ClipboardList,
  CreditCard,
  FileText,
  Heart,
  Layers,
  LayoutGrid,
  type LucideIcon,
  MapPin,
  Monitor,
  Package,
  Rocket,
  Settings,
  Shield,
  ShoppingCart,
  Store,
  TrendingUp,
  Truck,
  Users,
  UtensilsCrossed,
  Video,
  Wallet,
  Wrench,
} from 'lucide-react'

/** A category's own icon, by the name that stands in its row. */
const CATEGORY_ICONS: Record<string, LucideIcon> = {
  Rocket,
  ShoppingCart,
  Package,
  ChefHat,
  Users,
  Building2,
  Shield,
  Wallet,
  BarChart3,
  Wrench,
  BookOpen,
  UtensilsCrossed,
  Heart,
  Monitor,
  LayoutGrid,
  Settings,
  TrendingUp,
  FileText,
  Truck,
  ClipboardList,
  CreditCard,
  Store,
  MapPin,
  Layers,
}

type Rule = [icon: LucideIcon, ...keywords: string[]]

/** The first keyword that a name holds decides, also within a longer word. */
const CATEGORY_NAME_ICONS: Rule[] = [
  [Rocket, 'getting started'],
  [ShoppingCart, 'pos', 'point of sale'],
  [Package, 'stock', 'inventory'],
  [Truck, 'purchasing'],
  [ChefHat, 'kitchen', 'kds'],
  [Wallet, 'finance', 'accounting'],
  [Users, 'user'],
  [Shield, 'permission'],
  [UtensilsCrossed, 'table'],
  [LayoutGrid, 'floor'],
  [Building2, 'franchise', 'governance'],
  [Monitor, 'terminal', 'hardware', 'installation'],
  [Heart, 'loyalty', 'customer', 'patron'],
  [BarChart3, 'report'],
  [TrendingUp, 'analytics'],
  [ClipboardList, 'operation'],
  [Settings, 'system setup'],
  [Rocket, 'onboarding'],
  [Wrench, 'troubleshooting'],
  [CircleQuestionMark, 'support'],
  [ClipboardList, 'testing'],
  [CreditCard, 'promotion', 'marketing'],
  [Wallet, 'subscription', 'billing'],
  [Shield, 'security', 'compliance'],
  [FileText, 'data import', 'export'],
]

const ARTICLE_ICON_RULES: Rule[] = [
  [
    ShoppingCart,
    ...['pos', 'sale', 'payment', 'checkout', 'void', 'refund', 'held-order', 'course-fir', 'modifier'],
    ...['discount', 'set-menu'],
  ],
  [
    Package,
    ...['stock', 'inventory', 'grv', 'purchase-order', 'stocktake', 'product', 'category-manage', 'variant'],
    ...['barcode', 'recipe', 'waste', 'prep-sheet', 'reorder', 'commissary'],
  ],
  [Truck, 'transfer', 'delivery-note'],
  [ChefHat, 'kitchen', 'kds', 'station'],
  [
    Wallet,
    ...['finance', 'accounting', 'journal', 'chart-of-account', 'vat', 'trial-balance', 'budget'],
    ...['petty-cash', 'bank', 'creditor', 'debtor', 'expense', 'period-close', 'fixed-asset', 'afs'],
  ],
  [Users, 'user', 'permission', 'role', 'staff'],
  [UtensilsCrossed, 'table', 'floor-plan', 'reservation', 'section'],
  [Building2, ...['franchise', 'governance', 'compliance', 'menu-publish', 'price-governance', 'franchisee']],
  [Monitor, 'terminal', 'printer', 'hardware', 'install', 'equipment', 'network', 'scanner'],
  [Heart, 'loyalty', 'patron', 'voucher', 'tier', 'customer-loyalty'],
  [BarChart3, 'report', 'analytics', 'dashboard', 'insight', 'performance'],
  [
    Rocket,
    ...['getting-started', 'first-login', 'navigating', 'portal-switcher', 'quick-action', 'global-search'],
    'onboarding',
  ],
  [ClipboardList, ...['operation', 'day-end', 'shift', 'cash-register', 'cash-up', 'waiter', 'checklist']],
  [Shield, 'security', 'audit'],
  [CreditCard, 'promotion', 'marketing'],
  [Wrench, 'troubleshoot', 'support', 'error'],
]

const iconIn = (rules: readonly Rule[], text: string): LucideIcon =>
  rules.find(([, ...keywords]) => keywords.some((keyword) => text.includes(keyword)))?.[0] ?? BookOpen

export const categoryIconFor = (name: string): LucideIcon => iconIn(CATEGORY_NAME_ICONS, name.toLowerCase())

export const categoryIcon = ({ icon, name }: { icon: string | null; name: string }): LucideIcon =>
  (icon && Object.hasOwn(CATEGORY_ICONS, icon) && CATEGORY_ICONS[icon]) || categoryIconFor(name)

/** What icons, pictures and videos are chosen by. Keywords have hyphens, as slugs do, and no blanks. */
export const keywordText = (slug: string | null, title: string): string =>
  `${slug ?? ''} ${title}`.toLowerCase()

export const articleIconFor = (slug: string | null, title: string): LucideIcon =>
  iconIn(ARTICLE_ICON_RULES, keywordText(slug, title))

const ARTICLE_TYPE_ICONS: Record<string, LucideIcon> = {
  guide: BookOpen,
  video: Video,
  faq: CircleQuestionMark,
}

export const typeIcon = (type: string): LucideIcon =>
  (Object.hasOwn(ARTICLE_TYPE_ICONS, type) && ARTICLE_TYPE_ICONS[type]) || BookOpen
