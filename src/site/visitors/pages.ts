import type { ComponentType } from 'react'

/** The pages that visitors get as finished HTML, by address. */
export const VISITORS_PAGES: Record<string, () => Promise<ComponentType>> = {
  '/': async () => (await import('../landing/Landing')).Landing,
  '/enterprise': async () => (await import('../enterprise/Enterprise')).Enterprise,
}
