/*
 * Asks for the computer's monitors, lists them and lets somebody give them their roles. The list
 * lives here, but the roles belong to the parent: a detection proposes them through likelyRoles, a
 * button changes them through toggleRole, and both results go up by onRolesChange and come back as
 * a prop. Until a detection has found something, a hint stands in place of the list.
 */
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import {
  type DetectedScreen,
  detectScreens,
  likelyRoles,
  placeText,
  type ScreenRole,
  type ScreenRoles,
  toggleRole,
} from './screens'

/**
 * The order here is that of the buttons on a screen and of the parts in the summary line beneath
 * the list.
 */
const ROLES: { role: ScreenRole; label: string }[] = [
  { role: 'customer-display', label: 'Customer Display' },
  { role: 'pos-terminal', label: 'POS Terminal' },
]

interface ScreenLayoutProps {
  roles: ScreenRoles
  onRolesChange: (roles: ScreenRoles) => void
}

/** Which monitor of this computer shows the till, and which one its customer. */
export function ScreenLayout({ roles, onRolesChange }: ScreenLayoutProps) {
  const [screens, setScreens] = useState<DetectedScreen[]>([])
  // Detection changes nothing on a server, but it goes through useSave for its pending state, its
  // message and its onSaved step. It runs when the button is pressed, not when the section
  // appears.
  const detection = useSave(detectScreens, {
    success: (found) => `Detected ${found.length} screen(s)`,
    onSaved(found) {
      setScreens(found)
      // A new detection replaces roles that were set by hand. The roles have to point into the
      // list just stored, because the buttons compare screens by identity: an equal copy from an
      // earlier detection would leave its button unpressed.
      onRolesChange(likelyRoles(found))
    },
  })
  // A role without a screen yields an empty array, which flatMap drops. With just the till
  // assigned, one text remains and no separator is drawn; with neither, the joined text is empty
  // and the hint about assigning roles takes its place.
  const held = ROLES.flatMap(({ role, label }) => {
    const screen = roles[role]
    return screen ? [`${label}: ${placeText(screen)}`] : []
  })

  return (
    <Section
      title="Screen Layout"
      note="Detect your monitors and tell Tillora which screen is the cashier till and which is the customer display. The shortcuts below will use these positions automatically."
      action={
        <Button size="sm" variant="outline" disabled={detection.isPending} onClick={() => detection.mutate()}>
          {detection.isPending ? 'Detecting…' : 'Detect screens'}
        </Button>
      }
    >
      <p className="text-muted-foreground text-xs">
        Requires Chrome / Edge. Grants one-time Window Management permission.
      </p>
      {screens.length === 0 ? (
        <p className="mt-3">
          No screens detected yet. Click <strong>Detect screens</strong> to see your monitors, or use the
          manual position fields in the shortcut cards below.
        </p>
      ) : (
        <>
          <ul className="mt-3 divide-y divide-hairline border-y">
            {screens.map((screen) => (
              <li
                key={`${screen.left},${screen.top}`}
                className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2 py-3"
              >
                <div>
                  <p className="flex items-baseline gap-3">
                    <span className="font-medium">{screen.label}</span>
                    {screen.isPrimary && <State>primary</State>}
                  </p>
                  <p className="text-muted-foreground text-xs tabular-nums">
                    {screen.width}×{screen.height} · Position: {screen.left}, {screen.top}
                  </p>
                </div>
                <div className="flex gap-2">
                  {ROLES.map(({ role, label }) => (
                    <Button
                      key={role}
                      size="sm"
                      variant="outline"
                      aria-pressed={roles[role] === screen}
                      className="aria-pressed:border-foreground aria-pressed:bg-foreground aria-pressed:text-background"
                      onClick={() => onRolesChange(toggleRole(roles, role, screen))}
                    >
                      {label}
                    </Button>
                  ))}
                </div>
              </li>
            ))}
          </ul>
          <p className="mt-2 text-muted-foreground">
            {held.join(' · ') || 'No roles assigned yet — click a button on each screen card above.'}
          </p>
        </>
      )}
    </Section>
  )
}
