/*
 * Offers the till's less frequent actions in a menu, at present the capture of a past day.
 * Choosing it mounts a dialog whose code is loaded only then. Without a branch or a tenant in the
 * session there is no menu at all.
 */
import { CalendarClock, Ellipsis } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { Button } from '@/ui/Button'
import { Menu, MenuContent, MenuItem, MenuTrigger } from '@/ui/Menu'
import type { TerminalSession } from '../terminalSession'

const HDCStartDialog = lazy(() => import('../pastDay/HDCStartDialog'))

export function MoreMenu({ session }: { session: TerminalSession }) {
  // The dialog reports its closing through the same setter, which unmounts it, so each opening
  // starts with fresh state.
  const [capturing, setCapturing] = useState(false)
  const { branch_id: branchId, customer_id: tenantId, terminal_id: terminalId } = session
  if (!branchId || !tenantId) return null
  return (
    <>
      <Menu>
        <MenuTrigger asChild>
          <Button variant="outline" size="lg">
            <Ellipsis />
            More
          </Button>
        </MenuTrigger>
        <MenuContent>
          <MenuItem onSelect={() => setCapturing(true)}>
            <CalendarClock />
            Historical Day Capture
          </MenuItem>
        </MenuContent>
      </Menu>
      {capturing && (
        <Suspense>
          <HDCStartDialog
            open
            onOpenChange={setCapturing}
            tenantId={tenantId}
            branchId={branchId}
            terminalId={terminalId}
          />
        </Suspense>
      )}
    </>
  )
}
