/*
 * Shows the hardware and shell status of a terminal, with a way back to the terminal login. One
 * query reads the capability, which feeds the status card, the storage warning and the printer
 * list. Its fetching flag serves both the Refresh button and the printer list, so a refresh counts
 * as a new printer search too.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, RefreshCw } from 'lucide-react'
import { Link } from 'react-router'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { InfoRow } from '@/core/shell/InfoRow'
import {
  getTerminalPlatformLabel,
  getTerminalShellVersion,
  isAndroidTerminal,
  isInstalledTerminal,
} from '@/core/shell/platform'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Alert } from '@/ui/page/Alert'
import { Card, CardContent, CardDescription, CardHeader } from '@/ui/page/Card'
import { PageHeading } from '@/ui/page/PageHeading'
import { useTillDensity } from '@/ui/touch/density'
import {
  type Capability,
  networkText,
  permissionText,
  readCapability,
  UNKNOWN_CAPABILITY,
} from './capability'
import { HardwarePrinters } from './HardwarePrinters'

/** What an Android terminal can do, before anybody has signed it in. */
export default function TerminalHardwarePage() {
  useTillDensity()
  // With `gcTime: 0` the result is dropped once the page is left, so a later visit starts from the
  // unknown state and not from an old reading. `isFetching` is true for the first reading and for
  // every refresh.
  const {
    data: capability = UNKNOWN_CAPABILITY,
    isFetching,
    refetch,
  } = useQuery({ queryKey: ['terminal-capability'], queryFn: readCapability, gcTime: 0 })
  // Only a definite "unsafe" on Android raises the warning. "unknown" does not, so a reading that
  // has not settled the matter causes no alarm.
  const isUnsafe = isAndroidTerminal() && capability.secureStore === 'unsafe'

  return (
    <main className="mx-auto grid max-w-2xl content-start gap-4 p-4 sm:p-6">
      <div className="flex items-center justify-between gap-2">
        <Button asChild variant="ghost" className="-ml-3">
          <Link to={TERMINAL_SIGN_IN}>
            <ArrowLeft />
            Terminal login
          </Link>
        </Button>
        <Button variant="outline" disabled={isFetching} onClick={() => refetch()}>
          <RefreshCw className={cn(isFetching && 'animate-spin')} />
          Refresh
        </Button>
      </div>
      <CapabilityCard capability={capability} />
      {isUnsafe && (
        <Alert variant="warning" title="Secure storage unavailable">
          Android Keystore could not be initialised on this device, so terminal credentials cannot be stored
          encrypted. Tillora never stores them in plain text, so this terminal cannot be activated or used for
          trading. Contact Tillora support.
        </Alert>
      )}
      <HardwarePrinters printers={capability.printers} isSearching={isFetching} />
    </main>
  )
}

/**
 * Looked up by the value of `secureStore` without a fallback, so each state that value can take
 * needs an entry here; a missing one would leave the row without text.
 */
const SECURE_STORE_TEXT = {
  unknown: '…',
  safe: 'Encrypted & healthy',
  unsafe: 'Not encrypted — terminal blocked',
  'not applicable': 'Not applicable on this platform',
}

function CapabilityCard({ capability }: { capability: Capability }) {
  // These four come from the query and can change with a refresh. Platform, installed state and
  // shell version are read directly during each render, so they do not wait for it.
  const { deviceId, network, secureStore, permissions } = capability
  // A missing device ID reads "not assigned" and a missing shell version "n/a". The permissions
  // row exists only on Android.
  return (
    <Card>
      <CardHeader>
        <PageHeading className="font-semibold text-lg leading-6">Terminal capability</PageHeading>
        <CardDescription>
          Hardware and shell status for this till. No credentials are shown here.
        </CardDescription>
      </CardHeader>
      <CardContent>
        <dl>
          <InfoRow label="Platform" value={getTerminalPlatformLabel()} />
          <InfoRow label="Installed terminal" value={isInstalledTerminal() ? 'Yes' : 'No'} />
          <InfoRow label="Shell version" value={getTerminalShellVersion() ?? 'n/a'} />
          <InfoRow label="Device ID" value={deviceId ?? 'not assigned'} />
          <InfoRow label="Network" value={networkText(network)} />
          <InfoRow label="Secure store" value={SECURE_STORE_TEXT[secureStore]} />
          {isAndroidTerminal() && <InfoRow label="Permissions" value={permissionText(permissions)} />}
        </dl>
      </CardContent>
    </Card>
  )
}
