/*
 * Builds the command and the start-up file for a till out of three choices: the terminal, the
 * window's position and, if wanted, its sign-in. The sign-in is a draft in this component's state,
 * filled from what the browser has stored for the terminal and written back when somebody presses
 * save. The launch is worked out anew at every render, so LaunchCommands follows each keystroke
 * without a save.
 */
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import { LaunchCommands } from './LaunchCommands'
import { terminalBatch, terminalLaunch } from './launchFiles'
import { PlaceOnDesktop, useWindowPosition } from './PlaceOnDesktop'
import type { PairedTerminal } from './pairedTerminals'
import { forgetSignIn, saveSignIn, takeSignIn } from './savedSignIn'
import type { DetectedScreen } from './screens'

/**
 * Where the window opens until a screen is chosen or somebody types a position: the desktop's
 * origin, at the top left of the primary monitor.
 */
const MAIN_MONITOR = { x: 0, y: 0 }

interface SignIn {
  user: string
  password: string
  embed: boolean
}

/**
 * The embed tick is left out on purpose of merging: spreading this over a sign-in empties both
 * texts and leaves the tick as it was.
 */
const NOBODY = { user: '', password: '' }

interface TerminalLaunchCardProps {
  terminals: readonly PairedTerminal[]
  screen?: DetectedScreen
}

/** How a till opens by itself when its computer starts, signed in if its owner wants that. */
export function TerminalLaunchCard({ terminals, screen }: TerminalLaunchCardProps) {
  // The list must hold at least one terminal. With an empty one, reading the id here throws, so
  // the caller has to check before it renders this card.
  const [chosenId, setChosenId] = useState(terminals[0]!.id)
  // If a refreshed list no longer holds the chosen terminal, the first one steps in, and the code
  // below still has a terminal to work with.
  const terminal = terminals.find(({ id }) => id === chosenId) ?? terminals[0]!
  const { id, terminal_code: name, isPublic } = terminal
  // The function form reads the storage at the first render, not at every one. The order of the
  // spreads matters: stored values come last and override the blank ones.
  const [signIn, setSignIn] = useState<SignIn>(() => ({ ...NOBODY, embed: false, ...takeSignIn(id) }))
  const [position, setPosition] = useWindowPosition(screen, MAIN_MONITOR)
  const { user, password, embed } = signIn
  // Merges into the sign-in of the current render. Changes that belong together must go in one
  // call, since a second call in the same event would start from the old values and undo the
  // first.
  const change = (changes: Partial<SignIn>) => setSignIn({ ...signIn, ...changes })

  function choose(next: string) {
    setChosenId(next)
    // NOBODY comes before the stored values, so that a name and password typed for the previous
    // terminal can't end up in the file of the next. The embed tick carries over unless the stored
    // sign-in brings its own.
    change({ ...NOBODY, ...takeSignIn(next) })
  }

  function save() {
    try {
      // Writing to the browser's storage can throw, for instance when it is full or blocked. The
      // success message stands after it inside the try, so it appears only once the write has gone
      // through. The password isn't kept: a later takeSignIn gives it back empty.
      saveSignIn(id, signIn)
      notify.success(`Saved credentials for ${name || 'terminal'}`)
    } catch {
      notify.error('Could not save credentials')
    }
  }

  function forget() {
    forgetSignIn(id)
    // Empties the fields too, or the credentials would stay in the commands below after they were
    // cleared from the storage. The tick remains, so the fields stay open.
    change(NOBODY)
    notify.success('Saved credentials cleared')
  }

  // The tick and both texts are needed. With the tick and a name but no password this is null: the
  // command then opens /pos for signing in by hand, and the file carries no warning about
  // credentials.
  const credentials = embed && user && password ? { username: user, password } : null
  const launch = terminalLaunch({ position, isPublic, credentials })
  return (
    <Section
      title="Auto-launch the POS terminal"
      note="Shortcut that opens the cashier till fullscreen on its assigned monitor. Uses the Screen Layout settings above."
    >
      <div className="grid grid-cols-1 gap-6">
        <h3 className="font-medium">One-click shortcut — POS Terminal</h3>
        <div className="flex flex-wrap items-end gap-x-6 gap-y-3">
          <Field label="Terminal:" className="w-72">
            {(aria) => (
              <Select
                {...aria}
                value={id}
                onValueChange={choose}
                options={terminals.map((each) => ({ value: each.id, label: each.terminal_code }))}
              />
            )}
          </Field>
          <PlaceOnDesktop screen={screen} position={position} onChange={setPosition} />
        </div>
        {isPublic && (
          <p>
            Customers use {name} by themselves, so these commands open it in the browser's kiosk mode: without
            an address bar, and without a key that leads out. On a tablet, pin the app to the screen.
          </p>
        )}
        <div className="grid max-w-2xl gap-3">
          <Field inline label="Embed terminal sign-in credentials in the .bat (auto-login on boot)">
            {(aria) => (
              <Checkbox {...aria} checked={embed} onCheckedChange={(on) => change({ embed: on === true })} />
            )}
          </Field>
          {embed && (
            <>
              <div className="grid gap-3 sm:grid-cols-2">
                <Field label="Terminal Username">
                  {(aria) => (
                    <Input
                      {...aria}
                      autoComplete="off"
                      placeholder="terminal_tq01_t001"
                      value={user}
                      onValueChange={(next) => change({ user: next })}
                    />
                  )}
                </Field>
                <Field label="Terminal Password">
                  {(aria) => (
                    <Input
                      {...aria}
                      type="password"
                      // Browsers fill in the manager's own where it says "off".
                      autoComplete="new-password"
                      placeholder="paste from terminal reset"
                      value={password}
                      onValueChange={(next) => change({ password: next })}
                    />
                  )}
                </Field>
              </div>
              <p className="text-muted-foreground text-xs">
                ⚠ Credentials will be visible inside the .bat file (and in the launch URL). Keep the file on
                the till PC only. Cashiers still enter their waiter PIN after auto-login.
              </p>
              <div className="flex flex-wrap gap-2">
                <Button size="sm" variant="outline" onClick={save}>
                  Save for {name || 'this terminal'}
                </Button>
                <Button size="sm" variant="outline" onClick={forget}>
                  Clear saved
                </Button>
              </div>
            </>
          )}
        </div>
        <LaunchCommands
          launch={launch}
          file={terminalBatch(name, launch, credentials !== null)}
          done="Done — every reboot, the POS terminal opens fullscreen on the primary monitor automatically. The cashier just enters their PIN."
        />
      </div>
    </Section>
  )
}
