/*
 * Fills a diagnostics dialog step by step. A refresh starts the shell's questions and the probes
 * together, and each answer is merged into one report as it arrives. When both are done, the
 * outcome goes to the activity log and busy ends.
 */
import { useEffect, useRef, useState } from 'react'
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { getDesktopDiagnostics, readDesktopUpdateLog } from '@/core/shell/desktopBridge'
import { probeAll } from './backendProbes'
import type { DesktopReport } from './desktopReport'
import { shellVersionOf } from './terminalReport'

const UPDATE_LOG_LINES = 220

const NOTHING: DesktopReport = {
  readAt: new Date(),
  diagnostics: null,
  updateLog: '',
  probes: { internet: null, backendAuth: null, backendData: null },
}

/** Asks the shell and probes the line, once when the dialog opens and again on demand. */
export function useDesktopDiagnostics() {
  const [report, setReport] = useState(NOTHING)
  const [busy, setBusy] = useState(false)
  // Answers can arrive after the dialog has closed; this ref keeps them from setting state.
  const open = useRef(true)

  async function refresh() {
    const show = (change: Partial<DesktopReport>) => {
      // Merges into the newest report, because shell answers and probe steps arrive in no fixed
      // order.
      if (open.current) setReport((known) => ({ ...known, ...change, readAt: new Date() }))
    }
    setBusy(true)
    // Not awaited here: the shell's answer can show while the probes are still running.
    const asked = Promise.all([getDesktopDiagnostics(), readDesktopUpdateLog(UPDATE_LOG_LINES)])
    asked.then(([diagnostics, updateLog]) => show({ diagnostics, updateLog }))
    const probes = await probeAll((current) => show({ probes: current }))
    const [diagnostics] = await asked
    // Written even if the dialog has closed meanwhile. The level follows the backend data probe
    // alone.
    logTerminalActivity(
      'system',
      'Desktop diagnostics refreshed',
      {
        version: shellVersionOf(diagnostics),
        online: diagnostics?.online,
        qzTrayInstalled: diagnostics?.qzTrayInstalled,
        probes,
      },
      probes.backendData !== 'pending' && probes.backendData?.ok ? 'success' : 'warn',
    )
    if (open.current) setBusy(false)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each opening
  useEffect(() => {
    // Set again on each run: React's strict mode runs the clean-up and then the effect once more
    // on the same ref, which would otherwise stay false.
    open.current = true
    void refresh()
    return () => {
      open.current = false
    }
  }, [])

  return { report, busy, refresh }
}
