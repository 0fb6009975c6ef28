import { Suspense, useEffect, useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { PortalScopeOf } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { readTerminalSession } from '@/device/terminalSession'
import { readStoredCatalogue } from '@/terminal/catalogue/storedCatalogue'
import { afterPaint } from '@/ui/afterPaint'
import { useTillDensity } from '@/ui/touch/density'
import { keepAwake } from '@/ui/touch/keepAwake'
import { enterTillFullscreen } from './fullscreen'
import { StartLauncher } from './Launcher'
import { createTill, placeBeforeAll } from './till'
import { isAtLauncher, TillContext, useTillState } from './useTill'

const OpenTill = loadedOnDemand(() => import('./OpenTill'))

/**
 * The till. Its launcher stands alone at first, and this file leads to nothing that the launcher can do without: the
 * cashier needs a moment for his code, in which a slow till gets the rest ready.
 */
export function POSTerminal() {
  useTillDensity()
  useEffect(keepAwake, [])
  const navigate = useNavigate()
  const [till] = useState(() =>
    createTill(placeBeforeAll(readTerminalSession()), (path, options) => navigate(path, options)),
  )
  const { customer_id: tenantId, branch_id: branchId } = till.read().place.session ?? {}
  const scope = useMemo(
    () => ({ type: 'branch' as const, tenantId: tenantId ?? undefined, branchId: branchId ?? undefined }),
    [tenantId, branchId],
  )
  // Early, while the touch that led here still counts: browsers grant it to nobody else.
  useEffect(() => afterPaint(() => void enterTillFullscreen(till)), [till])
  return (
    <PortalScopeOf scope={scope}>
      <TillContext value={till}>
        <Screens />
      </TillContext>
    </PortalScopeOf>
  )
}

function Screens() {
  const isLauncherShown = useTillState(isAtLauncher)
  const [isDrawn, setDrawn] = useState(false)
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  useEffect(
    () =>
      afterPaint(() => {
        setDrawn(true)
        // The device fetches it while the till's own files are unpacked. Whoever needs it hears of a failure.
        if (branchId) readStoredCatalogue(branchId).catch(() => {})
      }),
    [branchId],
  )
  return (
    <>
      {isLauncherShown && <StartLauncher />}
      <div className={isLauncherShown ? 'hidden' : 'contents'}>
        {isDrawn && (
          <Suspense fallback={<PageSkeleton />}>
            <OpenTill />
          </Suspense>
        )}
      </div>
    </>
  )
}
