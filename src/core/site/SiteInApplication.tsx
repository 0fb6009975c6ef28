import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { SiteNavigation } from './SiteLink'

/** Visitors' pages inside the application: its own router follows their links. */
export function SiteInApplication({ children }: { children: ReactNode }) {
  return <SiteNavigation value={useNavigate()}>{children}</SiteNavigation>
}
