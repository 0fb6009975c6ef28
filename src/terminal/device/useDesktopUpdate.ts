/*
 * Keeps one picture of the desktop update for the prompt that uses it. Reports from the shell,
 * partial ones included, are merged into the state; one that brings a downloaded version may also
 * open the dialog. Installing sets the state ahead of the shell's answer and takes it back if the
 * shell refuses or fails. The online flag governs both: without a line no dialog opens and no
 * installation starts.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { type DesktopUpdateState, getShellBridge } from '@/core/shell/bridge'
import {
  getDesktopOnlineStatus,
  getDesktopUpdateState,
  onDesktopOnlineChange,
  onDesktopUpdateAvailable,
  onDesktopUpdateProgress,
  onDesktopUpdateState,
} from '@/core/shell/desktopBridge'
import { notify } from '@/ui/layers/toast'
import { DEFAULT_DESKTOP_UPDATE_STATE, withUpdateDefaults } from './desktopUpdate'

type Report = Partial<DesktopUpdateState>

/** What the desktop shell says of its next version, and the way to install it. */
export function useDesktopUpdate() {
  const [update, setUpdate] = useState<DesktopUpdateState>(DEFAULT_DESKTOP_UPDATE_STATE)
  const [online, setOnline] = useState(() => navigator.onLine)
  const [dialogOpen, setDialogOpen] = useState(false)
  const [starting, setStarting] = useState(false)
  const [screenHidden, setScreenHidden] = useState(false)
  // The version last asked about. It is a ref because a change needs no new drawing.
  const prompted = useRef<string>(undefined)

  // Fields that a report leaves out keep their last known value: a progress report doesn't wipe
  // the version.
  const merge = (report: Report) => setUpdate((known) => withUpdateDefaults({ ...known, ...report }))

  /** The dialog opens by itself once for each version: who said "later" is not asked again while he sells. */
  const takeReport = useEffectEvent((report: Report) => {
    merge(report)
    // Looks at the report itself, not at the merged state: downloaded and version must come
    // together to open the dialog.
    const { downloaded, version } = report
    if (!online || !downloaded || !version || version === prompted.current) return
    prompted.current = version
    setDialogOpen(true)
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: back online, the shell is asked anew
  useEffect(() => {
    // Guards the two questions below, whose answers may come after the clean-up.
    let mounted = true
    getDesktopUpdateState().then((report) => {
      if (mounted && report) takeReport(report)
    })
    getDesktopOnlineStatus().then((answer) => {
      if (mounted && answer !== null) setOnline(answer)
    })
    // Availability is set after the spread and so wins over the report's own value. Of these
    // listeners, the last alone can open the dialog.
    const removers = [
      onDesktopOnlineChange(setOnline),
      onDesktopUpdateAvailable((report) => merge({ ...report, available: true })),
      onDesktopUpdateProgress(merge),
      onDesktopUpdateState(takeReport),
    ]
    return () => {
      mounted = false
      for (const remove of removers) remove()
    }
  }, [online])

  useEffect(() => {
    // The version stays marked as asked, so the dialog does not return by itself on reconnection.
    if (!online) setDialogOpen(false)
  }, [online])

  async function install() {
    const shell = getShellBridge()
    // In a browser, or with a shell that can't install, this ends silently.
    if (!shell?.installUpdate) return
    if (!online) {
      notify.warning('Update blocked while offline', {
        description: 'Reconnect the terminal before installing Tillora updates.',
      })
      return
    }
    setStarting(true)
    setDialogOpen(false)
    setScreenHidden(false)
    // Shown before the shell has answered, so the wait for the installer is visible at once.
    merge({ installing: true, phase: 'installing', statusText: 'Launching installer…' })
    try {
      const answer = await shell.installUpdate()
      // The shell closes the application in a moment.
      if (answer?.ok) return
      notify.error('Update install did not start', { description: answer?.error || 'Unknown error' })
      // Back to 'ready', since a refusal leaves the downloaded version known.
      merge({ installing: false, phase: 'ready', statusText: 'Install cancelled' })
    } catch (error) {
      const { message } = error as Error
      notify.error('Update install failed', { description: message })
      merge({ installing: false, phase: 'error', error: message })
    }
    // Reached after a refusal or an exception. On success starting stays true until the
    // application closes.
    setStarting(false)
  }

  function hideScreen() {
    // Changes the view alone; an installation under way goes on. The next install() shows the
    // screen again.
    setStarting(false)
    setScreenHidden(true)
  }

  return { update, online, dialogOpen, setDialogOpen, starting, screenHidden, hideScreen, install }
}
