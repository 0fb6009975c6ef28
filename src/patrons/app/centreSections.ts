import type { ReactNode } from 'react'
import type { CentreReply } from './appOperations'

export interface CentreProps {
  customerId: string
  overview: CentreReply<'overview'>
}

export interface CentreSection {
  section: string
  label: string
  load: () => Promise<{ default: (props: CentreProps) => ReactNode }>
}

/** The tabs of the app's centre, in their order. Each also has an address of its own, in `appOperations.page.ts`. */
// biome-ignore format: one line for each, which git joins when several people add one.
export const CENTRE_SECTIONS: readonly CentreSection[] = [
  { section: 'overview', label: 'Overview', load: () => import('./OverviewSection') },
]
