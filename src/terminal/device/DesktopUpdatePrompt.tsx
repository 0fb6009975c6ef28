import { useLocation } from 'react-router'
import { BootSyncDot } from './BootSyncDot'
import { isUpdateBusy } from './desktopUpdate'
import { InstallDialog } from './InstallDialog'
import { InstallingScreen } from './InstallingScreen'
import { UpdateBadge } from './UpdateBadge'
import { useDesktopUpdate } from './useDesktopUpdate'

/** The updater's own window shows all of it already, and the other one faces customers. */
const WITHOUT_PROMPT = ['/desktop-update', '/customer-display']

/** What the desktop shell has to say on every page: a new version, and how far the terminal's data is. */
export default function DesktopUpdatePrompt() {
  const { pathname } = useLocation()
  const { update, online, dialogOpen, setDialogOpen, starting, screenHidden, hideScreen, install } =
    useDesktopUpdate()
  if (WITHOUT_PROMPT.some((path) => pathname.startsWith(path))) return null

  const { downloading, downloaded, available, installing, phase, error, version } = update
  const isInstalling = installing || starting || phase === 'installing'
  return (
    <>
      <InstallDialog
        open={dialogOpen}
        onOpenChange={setDialogOpen}
        update={update}
        starting={starting}
        onInstall={install}
      />
      {online && version && (downloading || downloaded || available || error) && (
        <UpdateBadge
          update={update}
          onOpenDialog={() => setDialogOpen(true)}
          atTill={pathname.startsWith('/pos')}
        />
      )}
      {online && <BootSyncDot />}
      {!screenHidden && !isUpdateBusy(update) && isInstalling && (
        <InstallingScreen update={update} onHide={hideScreen} />
      )}
    </>
  )
}
