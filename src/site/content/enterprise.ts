/*
 * Holds the texts for enterprise customers as plain data: cards with an icon and details, and a
 * flat list of highlights. Nothing here renders; an icon is kept as a component, so whoever draws
 * the card decides its size and colour.
 */
import { LayoutDashboard, type LucideIcon, Network, ShieldCheck } from 'lucide-react'

interface FeatureCard {
  icon: LucideIcon
  title: string
  desc: string
  details: string[]
}

export const ENTERPRISE_FEATURE_CARDS: FeatureCard[] = [
  {
    icon: ShieldCheck,
    title: 'Franchise Governance',
    desc: 'Recipe lock-down, price approval, compliance scoring, and royalty tracking.',
    details: [
      'Recipe versioning with approval gates',
      'Compliance scoring dashboard',
      'Menu publishing controls',
      'Royalty calculations',
    ],
  },
  {
    icon: Network,
    title: 'Multi-Tenant Architecture',
    desc: 'Unlimited stores, brands and regions from a single control plane.',
    details: [
      'Tenant-isolated data & RLS security',
      'Brand-level theming & configuration',
      'Regional grouping & reporting',
      'HQ vs branch permissions',
    ],
  },
  {
    icon: LayoutDashboard,
    title: 'Groupdeck Control Plane',
    desc: 'Head-office operations, oversight and rollout tools for scaling groups.',
    details: [
      'Store health scoring',
      'Centralised pricing & recipe rollout',
      'Approval workflows & audit trails',
      'Enterprise SLA & white-label support',
    ],
  },
]

/**
 * Not derived from the cards, though some lines stand in both, such as 'Compliance scoring
 * dashboard' and 'Menu publishing controls'. Whoever rewords one has to change the other by hand.
 */
export const ENTERPRISE_HIGHLIGHTS = [
  'Central product master across all stores',
  'Price & recipe governance with approval gates',
  'Compliance scoring dashboard',
  'Menu publishing controls',
  'Royalty calculations & reporting',
  'Full double-entry accounting per tenant',
]
