import { backendClient } from '@/core/backendClient'
import type { PortalScope } from '@/core/portal/portalScope'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { getOrCreateDeviceId } from '@/core/shell/deviceTrust'
import { deleteRow, updateExpected } from '@/core/writes'
import { dateTime } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { signInTerminal, workplaceOf } from '@/terminal/signin/terminalSignIn'

/** As a terminal is made. Its settings can make a price checker of it. */
export type TerminalKind = 'pos' | 'kiosk'

/** Terminals of one branch, or of all of a company's. */
export type TerminalsOf = Pick<PortalScope, 'tenantId' | 'branchId'>

export function readTerminals({ tenantId, branchId }: TerminalsOf) {
  return readAllPages((from, to) => {
    const terminals = backendClient
      .from('terminals')
      .select(
        `*, branches!inner(name, code, customer_id, is_demo),
         drawers:cash_register_sessions(opened_at, profiles(full_name))`,
      )
      .eq('branches.customer_id', tenantId!)
      .eq('drawers.status', 'open')
      .order('opened_at', { referencedTable: 'drawers', ascending: false })
      .order('created_at', { ascending: false })
      .order('terminal_code')
      .order('id')
      .range(from, to)
    return branchId ? terminals.eq('branch_id', branchId) : terminals
  })
}

export type Terminal = Awaited<ReturnType<typeof readTerminals>>[number]

export const kindOf = ({ kind }: Pick<Terminal, 'kind'>): TerminalKind => (kind === 'kiosk' ? 'kiosk' : 'pos')

/** Who can't go on selling without the terminal. Only managers see whose drawer is open. */
export function whoSells({ drawers }: Pick<Terminal, 'drawers'>): string | undefined {
  const [drawer] = drawers
  return (
    drawer &&
    `${drawer.profiles?.full_name ?? 'Somebody'} has had its drawer open since ${dateTime(drawer.opened_at)}.`
  )
}

export const terminalCredentialsSchema = z.object({
  terminal_code: z.string().check(z.minLength(1)),
  username: z.string().check(z.minLength(3), z.maxLength(50)),
  password: z.string().check(z.minLength(8), z.maxLength(100)),
})
export type TerminalCredentials = z.infer<typeof terminalCredentialsSchema>

/** What a terminal's sign-in reads from the camera. */
export const credentialsQrText = ({ terminal_code, username, password }: TerminalCredentials): string =>
  JSON.stringify({ terminal_code, username, password })

/** Sharp on a phone's screen and on paper. */
const QR_WIDTH_PX = 480

export async function credentialsQrImage(credentials: TerminalCredentials): Promise<string> {
  const { toDataURL } = await import('qrcode')
  return toDataURL(credentialsQrText(credentials), { width: QR_WIDTH_PX })
}

/** Credentials in the only moment in which they can be read. */
export interface IssuedCredentials extends TerminalCredentials {
  qrImage: string
  branchName: string
  reason: 'created' | 'reset'
}

export async function createTerminal(
  branch: { id: string; name: string },
  kind: TerminalKind,
): Promise<IssuedCredentials> {
  const { terminal } = await callServerFunction(
    'create-terminal',
    { branchId: branch.id, kind },
    { fallback: 'Failed to create terminal' },
  )
  return { ...(await checked(terminal)), branchName: branch.name, reason: 'created' }
}

export async function resetTerminalPassword({
  id,
  branches,
}: Pick<Terminal, 'id'> & { branches: { name: string } }): Promise<IssuedCredentials> {
  const { terminal } = await callServerFunction(
    'reset-terminal-password',
    { terminalId: id },
    { fallback: 'Failed to reset password' },
  )
  return { ...(await checked(terminal)), branchName: branches.name, reason: 'reset' }
}

/** A password that no terminal would accept must not be handed out. */
async function checked(terminal: unknown): Promise<TerminalCredentials & { qrImage: string }> {
  const { data, error } = terminalCredentialsSchema.safeParse(terminal)
  if (error)
    throw new Error(error.issues.map(({ path, message }) => `${path.join('.')}: ${message}`).join('; '))
  return { ...data, qrImage: await credentialsQrImage(data) }
}

export async function emailCredentials(
  email: string,
  { terminal_code, username, password, branchName }: IssuedCredentials,
): Promise<void> {
  await callServerFunction('email-terminal-credentials', {
    email,
    terminalCode: terminal_code,
    username,
    password,
    branchName,
  })
}

export const setTerminalActive = (id: string, isActive: boolean) =>
  updateExpected('terminals', id, {}, { is_active: isActive })

export const deleteTerminal = (id: string) => deleteRow('terminals', id)

export type LaunchableTerminal = Pick<Terminal, 'id' | 'terminal_code'>

export async function noteLaunch(terminalId: string): Promise<void> {
  const { data } = await backendClient.auth.getUser()
  if (!data.user) return
  const { error } = await backendClient
    .from('terminal_access_logs')
    .insert({ admin_user_id: data.user.id, terminal_id: terminalId, action: 'launch' })
  if (error) console.warn('The launch of a terminal was not noted:', error.message)
}

/**
 * Makes this browser the terminal, as its own sign-in does: from then on it works in its own name, and who has opened it is
 * signed out. Whoever stands there next would else have that person's rights, and their office behind the till. Returns the
 * page that comes next.
 */
export async function launchTerminal({ id }: Pick<LaunchableTerminal, 'id'>): Promise<string> {
  const { username, password } = await callServerFunction(
    'launch-terminal',
    { terminalId: id, deviceId: getOrCreateDeviceId() },
    { mustConfirm: true },
  )
  await noteLaunch(id)
  return workplaceOf((await signInTerminal({ username, password })).kind)
}
