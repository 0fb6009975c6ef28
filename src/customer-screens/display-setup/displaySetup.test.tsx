import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createShell, type ShellControls, type ShellKind } from '@/core/shell/standIn'
import { launchCredentials } from '@/terminal/signin/terminalCredentials'
import AndroidCustomerDisplayCard from './AndroidCustomerDisplayCard'
import { displayBatch, displayLaunch, terminalBatch, terminalLaunch } from './launchFiles'
import { saveSignIn, takeSignIn } from './savedSignIn'
import { likelyRoles, toggleRole } from './screens'

vi.mock('@/core/backendClient', () => ({ backendClient: {} }))

beforeEach(() => localStorage.clear())

describe('a start-up file', () => {
  const position = { x: 0, y: 0 }
  // These characters put the encoding to the test. The password's last three become "Pj4+" in
  // base64, and the plus must turn into a minus before it goes into an address.
  const credentials = { username: 'kassa-é~?', password: 'geheim>>>' }

  it('signs the till in by what the sign-in page reads, and never in the part that servers see', () => {
    const launch = terminalLaunch({ position, isPublic: false, credentials })
    const { content, name } = terminalBatch('Kassa 1/2', launch, true)
    // Takes the address from between its quotes in the command, then has the real sign-in code
    // read it, so that writer and reader can't drift apart.
    const address = new URL(/--app="(.+?)"/.exec(content)![1]!)
    expect(address.search).toBe('')
    expect(launchCredentials(address)).toEqual(credentials)
    // The space and the slash of "Kassa 1/2" fall out of the file name, which leaves Kassa12.
    expect(name).toBe('Tillora-Terminal-Kassa12.bat')
    expect(content.match(/^REM NOTE/gm)).toHaveLength(1)
    // Every line ends in a line break, the command included, so splitting leaves an empty last
    // piece.
    expect(content.split('\r\n').at(-1)).toBe('')
  })

  it('runs nothing that stands in the name of a terminal', () => {
    const launch = terminalLaunch({ position, isPublic: false, credentials: null })
    // The name tries to begin a line of its own. Without its line break, percent signs and
    // ampersand it stays inside the one remark, as "T1del TEMP  calc".
    const { content } = terminalBatch('T1\r\ndel %TEMP% & calc', launch, false)
    expect(content.split('\r\n').filter((line) => !/^(@echo off|REM |start "" |$)/.test(line))).toEqual([])
    // Looks just at the part before the command, since the command itself rightly holds a percent
    // sign in %LOCALAPPDATA%.
    expect(content.split('start ""')[0]).not.toMatch(/[%&]/)
    expect(content).toContain('/pos"')
  })

  it('leaves customers no way out of their page', () => {
    const kiosk = terminalLaunch({ position, isPublic: true, credentials: null })
    expect(terminalBatch('K1', kiosk, false).content).toContain(' --kiosk ')
    const display = displayBatch('AB12', displayLaunch('AB12', { x: 1920, y: 0 }))
    expect(display.name).toBe('Tillora-CustomerDisplay-AB12.bat')
    expect(display.content).toContain(
      '/customer-display?pair=AB12 --window-position=1920,0 --start-fullscreen ',
    )
  })
})

it('keeps no password of a terminal, also not one that an earlier release has kept', () => {
  const key = 'tillora.terminalCreds.t1'
  // The older form has a password and no embed field. Taking it hands the password over one last
  // time, counts the tick as set, and writes the entry back without the password.
  localStorage.setItem(key, '{"user":"till","pass":"secret"}')
  expect(takeSignIn('t1')).toEqual({ user: 'till', embed: true, password: 'secret' })
  expect(localStorage.getItem(key)).toBe('{"user":"till","embed":true}')
  // The cast gets a password past the parameter's type, to prove that saving drops it at run time
  // as well.
  saveSignIn('t1', { user: 'till', embed: false, password: 'secret' } as never)
  expect(takeSignIn('t1')).toEqual({ user: 'till', embed: false, password: '' })
})

it('gives each monitor one role, and each role one monitor', () => {
  const at = (left: number, isPrimary = false) => ({
    label: `${left}`,
    left,
    top: 0,
    width: 1,
    height: 1,
    isPrimary,
  })
  // A monitor to the left of the primary one has a negative left edge. The primary one is expected
  // to become the till, and the other the customer display.
  const [side, main] = [at(-1920), at(0, true)]
  const roles = likelyRoles([side, main])
  expect(roles).toEqual({ 'pos-terminal': main, 'customer-display': side })
  // The main monitor gives up the till to become the display, and the side one loses the display,
  // so a single role is left.
  expect(toggleRole(roles, 'customer-display', main)).toEqual({ 'customer-display': main })
  // Choosing a role for the monitor that already holds it takes the role away.
  expect(toggleRole(roles, 'pos-terminal', main)).toEqual({ 'customer-display': side })
})

describe('the second screen of an Android till', () => {
  let shell: ShellControls
  const open = async (kind: ShellKind, terminalId: string | null = 't1') => {
    const { bridge, controls } = createShell(kind)
    window.tillora = bridge
    shell = controls
    await act(async () => render(<AndroidCustomerDisplayCard terminalId={terminalId} />))
  }
  const opened = () => shell.calls.filter(({ member }) => member === 'customerDisplay.open')
  afterEach(() => {
    window.tillora = undefined
  })

  it('shows the display with the code that was typed, on the only screen there is', async () => {
    await open('android')
    const code = screen.getByLabelText('Pairing code')
    const enable = () => act(async () => fireEvent.click(screen.getByRole('button', { name: /^Enable/ })))
    // Three characters are one short of the shortest code allowed, so the bridge must not be
    // called at all.
    fireEvent.change(code, { target: { value: 'ab1' } })
    await enable()
    expect(opened()).toEqual([])
    // The space has to go, for the code's pattern doesn't allow one. The display then opens with
    // AB12 on screen 1, which nobody had to select because it is the only one.
    fireEvent.change(code, { target: { value: 'ab 12' } })
    await enable()
    expect(opened()).toMatchObject([{ args: [expect.stringMatching(/display\?pair=AB12$/), 1, 't1'] }])
    // The status may take longer to appear than the one second that findBy waits by default, hence
    // three.
    expect(await screen.findByText(/^Active on Second screen/, {}, { timeout: 3000 })).toBeVisible()
  })

  it('is offered nowhere else', async () => {
    // The desktop shell has a bridge too, but the card asks for an Android terminal first and so
    // shows nothing.
    await open('desktop')
    expect(screen.queryByText('Customer display')).toBeNull()
  })
})
