import { Lock } from 'lucide-react'
import type { ReactNode } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { NoticeCard } from '@/frame/tabs/NoticeCard'

/** The backend tells others nothing of a branch's balances. Undefined until it is known. */
export function useKeepsBooks(): boolean | undefined {
  const { tenantId = '' } = usePortalContext().context
  const { mayManage, isAsking } = useMayManage('manage_finance', tenantId)
  return isAsking ? undefined : mayManage
}

export function ForBookkeepers({ children }: { children: ReactNode }) {
  const keepsBooks = useKeepsBooks()
  if (keepsBooks === undefined) return null
  if (keepsBooks) return children
  return (
    <NoticeCard
      icon={Lock}
      title="For managers and bookkeepers"
      text="Ask a manager of your store, or an administrator for the right to manage finance."
    />
  )
}
