import { Bell, Camera, CircleHelp, LoaderCircle, type LucideIcon, MapPin, Mic, Monitor } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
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
import { toast } from '@/ui/layers/toast'
import type { DevicePermission, DevicePermissionName } from './devicePermissions'
import { useDevicePermissions } from './useDevicePermissions'

const ICONS: Record<string, LucideIcon> = { Camera, Mic, MapPin, Bell, Monitor }
const HINT_MS = 10_000

interface SystemPermissionsSetupDialogProps {
  open: boolean
  onComplete: () => void
}

/** Lets somebody who works in a browser for the first time allow in one go what would interrupt them later. */
export function SystemPermissionsSetupDialog({ open, onComplete }: SystemPermissionsSetupDialogProps) {
  const { permissions, requestPermission, completeWizard } = useDevicePermissions()
  /** A browser's question may stand there unanswered, and holds up none of the others. */
  const [requested, setRequested] = useState<readonly DevicePermissionName[]>([])
  const granted = permissions.filter(({ state }) => state === 'granted').length
  const supported = permissions.filter(({ state }) => state !== 'unsupported').length

  function finish() {
    completeWizard()
    onComplete()
  }

  async function allow(name: DevicePermissionName) {
    setRequested((names) => [...names, name])
    await requestPermission(name)
    setRequested((names) => names.filter((other) => other !== name))
  }

  return (
    <Dialog open={open} onOpenChange={(next) => next || finish()}>
      <DialogContent onInteractOutside={(event) => event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>System Permissions Setup</DialogTitle>
          <DialogDescription>
            Grant browser permissions for the best experience. You can change these later in your browser
            settings.
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <ul className="divide-y">
            {permissions.map((permission) => (
              <PermissionRow
                key={permission.name}
                permission={permission}
                isRequested={requested.includes(permission.name)}
                onAllow={() => void allow(permission.name)}
              />
            ))}
          </ul>
        </DialogBody>
        <DialogFooter className="sm:items-center sm:justify-between">
          <p className="text-muted-foreground text-sm tabular-nums max-sm:text-center">
            {granted}/{supported} permissions granted
          </p>
          <Button onClick={finish}>{granted === supported ? 'Done' : 'Continue Anyway'}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

interface PermissionRowProps {
  permission: DevicePermission
  isRequested: boolean
  onAllow: () => void
}

function PermissionRow({ permission, isRequested, onAllow }: PermissionRowProps) {
  const { label, description, icon, state } = permission
  const Icon = ICONS[icon] ?? CircleHelp
  return (
    <li className="flex items-center gap-3 py-3">
      <Icon aria-hidden className="size-5 shrink-0 text-muted-foreground" strokeWidth={1.75} />
      <div className="min-w-0 grow">
        <p className="font-medium">{label}</p>
        <p className="text-muted-foreground text-xs">{description}</p>
      </div>
      {state === 'granted' && <Badge variant="success">Granted</Badge>}
      {state === 'unsupported' && <Badge variant="secondary">N/A</Badge>}
      {state === 'denied' && <Blocked label={label} />}
      {state === 'checking' && (
        <Badge variant="secondary">
          <LoaderCircle aria-hidden className="animate-spin" />
          Checking
        </Badge>
      )}
      {(state === 'prompt' || state === 'default') && (
        <Button
          variant="outline"
          size="sm"
          aria-label={`Allow ${label}`}
          disabled={isRequested}
          onClick={onAllow}
        >
          {isRequested ? 'Requesting...' : 'Allow'}
        </Button>
      )}
    </li>
  )
}

function Blocked({ label }: { label: string }) {
  const explain = () =>
    toast({
      title: `Unblock ${label}`,
      description:
        'Click the lock/site-settings icon in your browser address bar, set this permission to "Allow", then reload the page.',
      duration: HINT_MS,
    })
  return (
    <div className="flex flex-col items-end">
      <Badge variant="destructive">Blocked</Badge>
      <Button variant="link" size="sm" className="h-7 px-0 text-xs" onClick={explain}>
        How to fix
      </Button>
    </div>
  )
}
