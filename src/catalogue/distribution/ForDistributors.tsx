import type { ReactNode } from 'react'
import { useMenuLock } from '@/catalogue/products/useMenuLock'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { usePermission } from '@/frame/permissions/usePermissions'
import { Alert } from '@/ui/page/Alert'

interface ForDistributorsProps {
  tenantId: string
  /** Why there is nothing here while branches keep their menus themselves. */
  whenOff: string
  /** To see what stands here: "view this screen". */
  purpose?: string
  refused?: string
  children: ReactNode
}

/**
 * For who decides for all branches what they sell. Each branch's manager holds the right too, from his template, but he
 * doesn't work for the others.
 */
export function ForDistributors({
  tenantId,
  whenOff,
  purpose = 'view this screen',
  refused = 'Access denied',
  children,
}: ForDistributorsProps) {
  const { hasPermission, isLoading } = usePermission('manage_menu_distribution', tenantId)
  const menu = useMenuLock(tenantId)
  if (isLoading || menu.isLoading) return <PageSkeleton />
  if (!hasPermission || !menu.isFranchisor) {
    return (
      <Alert variant="destructive" title={refused}>
        {`You need the Manage Menu Distribution permission for all branches to ${purpose}.`}
      </Alert>
    )
  }
  if (menu.controlLevel !== 'franchisor') return <Alert title="Not enabled">{whenOff}</Alert>
  return children
}
