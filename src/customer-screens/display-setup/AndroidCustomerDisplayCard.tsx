import { RefreshCw } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import type { CustomerDisplayBridge, CustomerDisplayStatus, CustomerScreen } from '@/core/shell/bridge'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import {
  disableAndroidCustomerDisplay,
  enableAndroidCustomerDisplay,
  fetchPairingCode,
  getAndroidCustomerDisplayBridge,
  likelyScreen,
  NO_SCREEN,
  readStoredCode,
  readStoredScreen,
} from './androidCustomerDisplay'

/** By then the page is on the other screen, or the app knows why it isn't. */
const STARTED_AFTER_MS = 1400

interface AndroidCustomerDisplayCardProps {
  /** Null while no terminal is signed in. */
  terminalId: string | null
}

/** The customer display on the second screen of an Android till. Shows nothing on any other device. */
export default function AndroidCustomerDisplayCard({ terminalId }: AndroidCustomerDisplayCardProps) {
  const [bridge] = useState(getAndroidCustomerDisplayBridge)
  return bridge ? <SecondScreen bridge={bridge} terminalId={terminalId} /> : null
}

interface SecondScreenProps extends AndroidCustomerDisplayCardProps {
  bridge: CustomerDisplayBridge
}

function SecondScreen({ bridge, terminalId }: SecondScreenProps) {
  const [screens, setScreens] = useState<CustomerScreen[]>([])
  const [status, setStatus] = useState<CustomerDisplayStatus>({})
  const [screenId, setScreenId] = useState(readStoredScreen)
  const [typedCode, setTypedCode] = useState<string | null>(null)
  const [knownCode, setKnownCode] = useState(readStoredCode)
  const [isBusy, setBusy] = useState(false)
  const code = typedCode ?? knownCode

  async function attempt(work: () => Promise<void>, failure?: string) {
    setBusy(true)
    try {
      await work()
    } catch (error) {
      notify.error(failure ?? error)
    } finally {
      setBusy(false)
    }
  }

  const readStatus = async () => setStatus((await bridge.status()) ?? {})

  const refresh = () =>
    attempt(async () => {
      const [found, now] = await Promise.all([bridge.list(), bridge.status()])
      const list = Array.isArray(found) ? found : []
      setScreens(list)
      setStatus(now ?? {})
      setScreenId((chosen) => likelyScreen(list, chosen, now?.displayId))
    }, 'Could not inspect the Android customer screen.')

  const enable = () =>
    attempt(async () => {
      await enableAndroidCustomerDisplay(bridge, { terminalId, screenId, code })
      await new Promise((resolve) => setTimeout(resolve, STARTED_AFTER_MS))
      await readStatus()
      notify.success('Customer display started on the second screen.')
    })

  const disable = () =>
    attempt(async () => {
      await disableAndroidCustomerDisplay(bridge)
      await readStatus()
      notify.success('Customer display disabled.')
    })

  const open = useEffectEvent(() => void refresh())
  useEffect(() => open(), [])
  useEffect(() => {
    if (terminalId) fetchPairingCode(terminalId).then((found) => found && setKnownCode(found))
  }, [terminalId])

  return (
    <Section
      title="Customer display"
      note="Shows the live Tillora basket, totals and branded promotions on the terminal's second screen. The cashier POS stays on the main screen."
      action={
        <Button
          size="icon"
          variant="outline"
          aria-label="Detect screens again"
          disabled={isBusy}
          onClick={refresh}
        >
          <RefreshCw className={cn(isBusy && 'animate-spin')} />
        </Button>
      }
    >
      {screens.length === 0 ? (
        <p className="text-muted-foreground">
          No standard Android second screen was detected. Tap refresh once. If it remains empty, this terminal
          uses a manufacturer display SDK and we need its make and model.
        </p>
      ) : (
        <div className="grid gap-4">
          <Field label="Detected second screen">
            {(aria) => (
              <Select
                {...aria}
                value={String(screenId)}
                onValueChange={(id) => setScreenId(Number(id))}
                options={[{ value: String(NO_SCREEN), label: 'Select a screen' }, ...screens.map(asOption)]}
              />
            )}
          </Field>
          <Field
            label="Pairing code"
            hint="Filled automatically from this terminal when the live record permits it."
          >
            {(aria) => (
              <Input
                {...aria}
                placeholder="Customer display code"
                autoCapitalize="characters"
                autoComplete="off"
                autoCorrect="off"
                spellCheck={false}
                value={code}
                onValueChange={(text) => setTypedCode(text.toUpperCase().replace(/[^A-Z0-9_-]/g, ''))}
              />
            )}
          </Field>
          <div className="flex flex-wrap gap-2">
            <Button disabled={isBusy} onClick={enable}>
              {isBusy && <RefreshCw className="animate-spin" />}
              {status.active ? 'Restart / test display' : 'Enable & test display'}
            </Button>
            {status.enabled && (
              <Button variant="outline" disabled={isBusy} onClick={disable}>
                Disable
              </Button>
            )}
          </div>
          <p role="status" className="text-muted-foreground">
            {status.active
              ? `Active on ${status.displayName || 'the selected second screen'}. It will reopen automatically with the POS.`
              : status.error}
          </p>
        </div>
      )}
    </Section>
  )
}

const asOption = ({ id, name, width, height, presentation }: CustomerScreen) => ({
  value: String(id),
  label: `${name} · ${width}×${height}${presentation === false ? ' · vendor mode' : ''}`,
})
