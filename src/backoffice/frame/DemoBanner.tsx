import { usePortalContext } from '@/core/portal/PortalProvider'
import { Button } from '@/ui/Button'

export function DemoBanner() {
  const { setIsDemoMode } = usePortalContext()

  function leave() {
    // The switch in the header asks what else has to be asked.
    const headerSwitch = document.querySelector<HTMLElement>('[data-demo-toggle]')
    if (headerSwitch) headerSwitch.click()
    else void setIsDemoMode(false)
  }

  return (
    <div
      data-tour="demo-banner"
      className="flex flex-wrap items-center justify-center gap-x-2 border-b bg-warning/15 px-4 py-1.5 text-center text-sm"
    >
      <strong>DEMO MODE</strong>
      <span aria-hidden>—</span>
      <span>Full access, safe to explore. Nothing affects your real data.</span>
      <Button variant="link" size="sm" className="px-1" onClick={leave}>
        Switch to LIVE →
      </Button>
    </div>
  )
}
