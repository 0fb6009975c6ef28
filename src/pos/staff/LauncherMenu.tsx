import { Ellipsis } from 'lucide-react'
import { Button } from '@/ui/Button'
import { Menu, MenuContent, MenuItem, MenuTrigger } from '@/ui/layers/Menu'

/** What can be done without signing in. Each is offered only when it is given. */
export interface LauncherActions {
  onClock?: () => void
  onCashUp?: () => void
  onReports?: () => void
  onReprint?: () => void
  onOpenDrawer?: () => void
  onQzSetup?: () => void
  onTerminalSettings?: () => void
  onExitProgram?: () => void
}

const ENTRIES: [action: keyof LauncherActions, text: string][] = [
  ['onClock', 'Clock In / Out'],
  ['onCashUp', 'Cash Up'],
  ['onReports', 'Reports'],
  ['onReprint', 'Reprint'],
  ['onOpenDrawer', 'Open Till'],
  ['onQzSetup', 'QZ Tray Setup'],
  ['onTerminalSettings', 'Terminal Settings'],
  ['onExitProgram', 'Exit Program'],
]

export function LauncherMenu(actions: LauncherActions) {
  const offered = ENTRIES.filter(([action]) => actions[action])
  if (offered.length === 0) return null
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button variant="outline">
          <Ellipsis aria-hidden />
          More
        </Button>
      </MenuTrigger>
      <MenuContent side="top" align="end" className="min-w-56">
        {offered.map(([action, text]) => (
          <MenuItem key={action} destructive={action === 'onExitProgram'} onSelect={actions[action]}>
            {text}
          </MenuItem>
        ))}
      </MenuContent>
    </Menu>
  )
}
