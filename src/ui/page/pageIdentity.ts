import type { LucideIcon } from 'lucide-react'
import { createContext } from 'react'

interface PageIdentity {
  icon?: LucideIcon
  /** One line on what the page is for. */
  about?: string
}

/** How menus know the page that is open. Its heading shows the same, unless the page says otherwise. */
export const PageIdentityContext = createContext<PageIdentity>({})
