import { getPublicOrigin } from '@/auth/publicOrigin'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { toBase64 } from '@/shared/base64'
import { displayAddress } from './displayAddress'

export interface Position {
  x: number
  y: number
}

export interface Launch {
  /** As it stands in the command. */
  address: string
  position: Position
  /** Of the browser's own profile: without one the window would open among the user's, wherever those are. */
  profile: 'CustomerDisplay' | 'Terminal'
  /** Whoever stands before it must not get out of the page. */
  isPublic?: boolean
}

export type LaunchSystem = 'chrome' | 'edge' | 'macos'

export function launchCommand(
  system: LaunchSystem,
  { address, position, profile, isPublic }: Launch,
): string {
  const where = `--window-position=${position.x},${position.y}`
  // No page can hide the address bar; only the browser's kiosk mode has none, and no key to leave it by.
  const edgeKiosk = system === 'edge' ? ' --edge-kiosk-type=fullscreen' : ''
  const size = isPublic ? `--kiosk${edgeKiosk}` : '--start-fullscreen'
  const folder =
    system === 'macos'
      ? `$HOME/Library/Application Support/Tillora/${profile}`
      : `%LOCALAPPDATA%\\Tillora\\${profile}`
  return `${PROGRAMS[system]} --app=${address} ${where} ${size} --user-data-dir="${folder}"`
}

const PROGRAMS: Record<LaunchSystem, string> = {
  chrome: String.raw`"C:\Program Files\Google\Chrome\Application\chrome.exe"`,
  edge: String.raw`"C:\Program Files (x86)\Microsoft\Edge\Application\msedge.exe"`,
  macos: 'open -na "Google Chrome" --args',
}

export const displayLaunch = (code: string, position: Position): Launch => ({
  address: displayAddress(code),
  position,
  profile: 'CustomerDisplay',
})

interface TerminalLaunch {
  position: Position
  isPublic: boolean
  /** Null when staff sign the terminal in by hand. */
  credentials: { username: string; password: string } | null
}

export const terminalLaunch = ({ position, isPublic, credentials }: TerminalLaunch): Launch => ({
  address: `"${getPublicOrigin()}${credentials ? signInPath(credentials) : '/pos'}"`,
  position,
  profile: 'Terminal',
  isPublic,
})

/** What stands behind the "#" never leaves the computer: servers and proxies note down all the rest. */
function signInPath({ username, password }: { username: string; password: string }): string {
  return `${TERMINAL_SIGN_IN}#tu=${encodeLaunchCredential(username)}&tp=${encodeLaunchCredential(password)}`
}

/** As the terminal's sign-in reads it: base64 without the characters that mean something in an address. */
const encodeLaunchCredential = (text: string): string =>
  toBase64(text).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')

const STARTUP_HINT = 'REM Put this file in your Windows Startup folder:  Win+R  ->  shell:startup'

const batchFile = (remarks: string[], command: string): string =>
  ['@echo off', ...remarks, `start "" ${command}`].map((line) => `${line}\r\n`).join('')

/** Windows runs what stands behind a line's end, and reads these characters in a remark too. */
const asRemark = (text: string): string => text.replace(/[\p{Cc}%^&|<>]/gu, '')

const asFileName = (text: string): string => text.replace(/[^\w-]/g, '')

export interface LaunchFile {
  name: string
  content: string
}

export const displayBatch = (code: string, launch: Launch): LaunchFile => ({
  name: `Tillora-CustomerDisplay-${asFileName(code) || 'terminal'}.bat`,
  content: batchFile(
    ['REM Auto-launch Tillora Customer Display on the correct monitor.', STARTUP_HINT],
    launchCommand('chrome', launch),
  ),
})

export function terminalBatch(terminalCode: string, launch: Launch, hasCredentials: boolean): LaunchFile {
  const code = asRemark(terminalCode)
  const warning = [
    `REM NOTE: This file embeds the sign-in credentials for terminal ${code || '(unnamed)'}.`,
    'REM Keep this .bat on the till PC only — anyone with this file can sign the terminal in.',
  ]
  const file = asFileName(terminalCode)
  return {
    name: `Tillora-Terminal${file && `-${file}`}.bat`,
    content: batchFile(
      [
        `REM Auto-launch Tillora Terminal (${code}) fullscreen on the assigned monitor.`,
        STARTUP_HINT,
        ...(hasCredentials ? warning : []),
      ],
      launchCommand('chrome', launch),
    ),
  }
}
