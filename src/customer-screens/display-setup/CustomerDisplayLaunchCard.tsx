import { useState } from 'react'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { Section } from '@/ui/page/Section'
import { LaunchCommands } from './LaunchCommands'
import { displayBatch, displayLaunch } from './launchFiles'
import { PlaceOnDesktop, useWindowPosition } from './PlaceOnDesktop'
import type { PairedTerminal } from './pairedTerminals'
import type { DetectedScreen } from './screens'

/** Right of a main monitor in full HD. */
const SECOND_MONITOR = { x: 1920, y: 0 }

interface CustomerDisplayLaunchCardProps {
  /** Those with a pairing code. */
  terminals: readonly PairedTerminal[]
  screen?: DetectedScreen
}

/** How a customer display opens by itself, on the right monitor. */
export function CustomerDisplayLaunchCard({ terminals, screen }: CustomerDisplayLaunchCardProps) {
  const [chosenId, setChosenId] = useState<string>()
  const [position, setPosition] = useWindowPosition(screen, SECOND_MONITOR)
  const { id, customer_display_code: code } = terminals.find((each) => each.id === chosenId) ?? terminals[0]!
  const launch = displayLaunch(code, position)
  return (
    <Section
      title="Auto-launch Customer Display"
      note="Shortcut that opens the customer-facing display fullscreen on its assigned monitor. Uses the Screen Layout settings above."
    >
      <div className="grid grid-cols-1 gap-6">
        <div>
          <h3 className="font-medium">Option 1 — Install as an app (recommended)</h3>
          <ol className="mt-1 grid list-inside list-decimal gap-1">
            <li>
              Open the paired URL above in <strong>Chrome</strong> or <strong>Edge</strong> on the customer
              display PC.
            </li>
            <li>
              Click the <strong>Install</strong> icon in the address bar (or menu →{' '}
              <em>Install Tillora Customer Display</em>).
            </li>
            <li>
              The display gets its own desktop icon and opens fullscreen — no browser tabs, no address bar.
            </li>
            <li>Windows remembers which monitor you last moved it to, so it re-opens there next time.</li>
          </ol>
        </div>
        <h3 className="font-medium">Option 2 — One-click shortcut that opens on the right monitor</h3>
        <div className="flex flex-wrap items-end gap-x-6 gap-y-3">
          <Field label="Terminal:" className="w-72">
            {(aria) => (
              <Select
                {...aria}
                value={id}
                onValueChange={setChosenId}
                options={terminals.map((terminal) => ({
                  value: terminal.id,
                  label: `${terminal.terminal_code} — ${terminal.customer_display_code}`,
                }))}
              />
            )}
          </Field>
          <PlaceOnDesktop screen={screen} position={position} onChange={setPosition} />
        </div>
        <LaunchCommands
          launch={launch}
          file={displayBatch(code, launch)}
          done="Done — every reboot, the customer display opens fullscreen on the correct monitor automatically."
        />
      </div>
    </Section>
  )
}
