import { LogOut } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { useScopeSwitch } from '@/frame/navigation/useNavigation'
import { titled } from '@/shared/capitals'
import { Button } from '@/ui/Button'
import { Badge, type BadgeVariant } from '@/ui/figures/Badge'
import { Tooltip } from '@/ui/layers/Tooltip'
import { DemoModeSwitch } from '../demo/DemoModeSwitch'
import { NotificationBell } from '../notifications/NotificationBell'
import { PortalSwitcher } from '../portal-switcher/PortalSwitcher'
import { SandboxHeaderControl } from '../sandbox/SandboxHeaderControl'
import { SmsBalanceChip } from '../sandbox/SmsBalanceChip'
import { ProfileMenu } from '../search/ProfileMenu'
import { SearchBox } from '../search/SearchBox'
import { OnlineOrderingLink } from './OnlineOrderingLink'

const ROLE_BADGES: Record<string, BadgeVariant> = {
  super_admin: 'default',
  global_admin: 'default',
  customer_admin: 'success',
  franchisee_admin: 'info',
  branch_manager: 'warning',
  branch_user: 'warning',
}

/** At the right of the header, in the order in which they stand there. */
export function HeaderTools() {
  const { userRole, signOut } = useAuth()
  const { context } = usePortalContext()
  const switchTo = useScopeSwitch()
  const isOperator = isOperatorRole(userRole)
  return (
    <div data-header-tools className="flex shrink-0 items-center gap-1.5">
      <SearchBox />
      <DemoModeSwitch />
      {isOperator && (
        <>
          <OnlineOrderingLink />
          <SmsBalanceChip />
          <SandboxHeaderControl />
          <PortalSwitcher currentContext={context} onSwitch={switchTo} />
        </>
      )}
      {userRole && (
        <Badge variant={ROLE_BADGES[userRole] ?? 'secondary'} className="max-lg:hidden">
          {titled(userRole)}
        </Badge>
      )}
      <NotificationBell />
      <ProfileMenu />
      <Tooltip content="Sign out">
        <Button
          variant="ghost"
          size="icon"
          aria-label="Sign out"
          className="text-muted-foreground lg:-mr-2.5"
          onClick={signOut}
        >
          <LogOut />
        </Button>
      </Tooltip>
    </div>
  )
}
