import { FlaskConical, Loader2, RotateCcw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { DemoBusinessType } from '@/shared/businessTypes'
import { Button } from '@/ui/Button'
import { Switch } from '@/ui/fields/Switch'
import { Badge } from '@/ui/figures/Badge'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Tooltip } from '@/ui/layers/Tooltip'
import { BusinessTypeField } from './BusinessTypeField'
import {
  useCreateDemonstration,
  useDeleteDemonstration,
  useDemonstration,
  useDemoSwitch,
  useResetDemonstration,
} from './useDemonstration'

/** In the header: between the real branches and those in which a company trains. */
export function DemoModeSwitch() {
  const { exists, mayChange } = useDemonstration()
  const { tenantId } = usePortalContext().context
  if (!tenantId) return null
  if (exists) return <DemoToggle mayChange={mayChange} />
  return exists === false && mayChange ? <TryDemo /> : null
}

function DemoToggle({ mayChange }: { mayChange: boolean }) {
  const { isDemoMode } = usePortalContext()
  const switchTo = useDemoSwitch()
  return (
    <div data-tour="demo-toggle" className="flex items-center gap-1.5">
      <Badge
        variant={isDemoMode ? 'warning' : 'success'}
        className={isDemoMode ? 'max-[23rem]:hidden' : 'max-sm:hidden'}
      >
        {isDemoMode ? 'DEMO' : 'LIVE'}
      </Badge>
      <Switch
        data-demo-toggle
        aria-label="Demo mode"
        checked={isDemoMode}
        onCheckedChange={(on) => void switchTo(on)}
      />
      {isDemoMode && mayChange && <DemoTools />}
    </div>
  )
}

function DemoTools() {
  const { reset, isResetting } = useResetDemonstration()
  const { remove, isDeleting } = useDeleteDemonstration()
  return (
    <div className="flex max-md:hidden">
      <Tooltip content="Reset demo data">
        <Button
          variant="ghost"
          size="icon"
          aria-label="Reset demo data"
          disabled={isResetting}
          onClick={() => void reset()}
        >
          <RotateCcw className={isResetting ? 'animate-spin' : undefined} />
        </Button>
      </Tooltip>
      <Tooltip content="Delete demo data">
        <Button
          variant="ghost"
          size="icon"
          aria-label="Delete demo data"
          disabled={isDeleting}
          onClick={() => void remove()}
        >
          <Trash2 className={isDeleting ? 'animate-pulse' : undefined} />
        </Button>
      </Tooltip>
    </div>
  )
}

function TryDemo() {
  const [isOpen, setOpen] = useState(false)
  const [type, setType] = useState<DemoBusinessType>('restaurant')
  const { create, isCreating } = useCreateDemonstration()
  return (
    <>
      <Button variant="outline" size="sm" className="max-lg:hidden" onClick={() => setOpen(true)}>
        <FlaskConical />
        Try Demo
      </Button>
      <Dialog open={isOpen} onOpenChange={(open) => isCreating || setOpen(open)}>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>Create Demo Branches?</DialogTitle>
            <DialogDescription>
              Select your business type and we'll create demo branches with relevant products, photos, sales
              history, stock, and finance records under this customer.
            </DialogDescription>
          </DialogHeader>
          <DialogBody>
            <BusinessTypeField value={type} onChange={setType} disabled={isCreating} />
          </DialogBody>
          <DialogFooter>
            <Button variant="outline" disabled={isCreating} onClick={() => setOpen(false)}>
              Not Now
            </Button>
            <Button disabled={isCreating} onClick={() => create(type)}>
              {isCreating && <Loader2 className="animate-spin" />}
              {isCreating ? 'Creating...' : 'Create Demo'}
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </>
  )
}
