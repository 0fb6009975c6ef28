import { usePortalContext } from '@/core/portal/PortalProvider'
import { tabPath } from '@/frame/tabs/officePage'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { TerminalSettingsEditor } from './settings/TerminalSettingsEditor'
import { readTerminalWithSettings } from './settings/terminalSettingsRecord'
import { TerminalsOfScope } from './TerminalsOfScope'
import { useTerminalRights } from './useTerminalRights'

export default function TerminalsManagement() {
  const { tenantId, branchId } = usePortalContext().context
  const { id } = useOpenRecord()
  const { mayManageAt } = useTerminalRights(tenantId)
  if (!id) return <TerminalsOfScope tenantId={tenantId} branchId={branchId} />
  return (
    <RecordPage
      name="terminal"
      queryKey={['terminal-settings', tenantId]}
      read={readTerminalWithSettings}
      back={{ to: tabPath('terminals'), label: 'Terminals' }}
    >
      {(terminal) =>
        terminal && <TerminalSettingsEditor terminal={terminal} readOnly={!mayManageAt(terminal.branch_id)} />
      }
    </RecordPage>
  )
}
