import { useCallback } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { type TabPlace, tabPath } from './officePage'

/** The tab that the address names, and what its page can be told. */
export function useTabPlace(defaultTab = 'overview'): TabPlace {
  const [query] = useSearchParams()
  const { tenantId, branchId } = usePortalContext().context
  const navigate = useNavigate()
  const openTab = useCallback((key: string) => void navigate(tabPath(key)), [navigate])
  return { tab: query.get('tab') || defaultTab, tenantId, branchId, query, openTab }
}
