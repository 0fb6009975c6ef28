/*
 * Sets up what a test run trades with: two companies, their owners, a cashier, a manager and a
 * till that is signed in. Everything is made through the same requests that people and devices
 * use; the direct look into the database serves to fetch the invitation mails. Each step needs the
 * one before: the operator opens the companies, the owner appoints the staff and resets the
 * password of the till, and only then can the till ask in its own name. On the way the findings
 * get what was expected beside what came. The resulting `World` is handed to the tests that
 * follow.
 */
import type { ActionFields, ActionName, ActionReply } from '../../../src/device/terminalProxy'
import type { AskCall } from '../runtime/define'
import { type Doors, Refused } from './doors'
import type { Findings } from './findings'

/** What the robot has made for this run, and through whose doors it goes. */
export interface World {
  /**
   * Goes into the names, mail addresses, branch code and device id, so that what one run makes can
   * be told from what another has made.
   */
  run: string
  findings: Findings
  tenantId: string
  branchId: string
  bookId: string
  terminalId: string
  /** Has the office, the whole company. */
  owner: Doors
  /** Works at the branch, and may change nothing there. */
  cashier: Doors
  /** Owns another company. */
  neighbour: Doors
  /**
   * Lets a test name the other company, to see whether its rows can be reached from this one.
   */
  neighbourId: string
  /** Nobody signed in. */
  visitor: Doors
  /** May allow at the till what needs a manager, while it is he who stands there. */
  managerId: string
  /** Who enters his code last stands at the till. */
  callManager(): Promise<unknown>
  cashierId: string
  /** Asks as the till does, in its own name. */
  atTill<Name extends ActionName>(action: Name, fields: ActionFields<Name>): Promise<ActionReply<Name>>
  /**
   * Sent as `terminalAuth` with each request of the till. It holds no password: the device id has
   * to be the one with which the till signed in.
   */
  till: { terminalId: string; branchId: string; customerId: string; deviceId: string }
  /** Looks past all rules, to compare. */
  look: AskCall<unknown>['read']
}

interface Beginning {
  operator: Doors
  visitor: Doors
  findings: Findings
  look: AskCall<unknown>['read']
  run: string
  companyId: string
  neighbourId: string
}

const MANAGER_PIN = '4826'

const PASSWORD_LENGTH = 24
/**
 * Two UUIDs without their dashes give 64 hexadecimal digits, of which the first 24 are kept. It is
 * made anew for each person and is not stored here.
 */
const newPassword = () =>
  `${crypto.randomUUID()}${crypto.randomUUID()}`.replaceAll('-', '').slice(0, PASSWORD_LENGTH)

/** Opens both companies as the operator does, and signs their people in by the mails that they get. */
export async function openCompany(beginning: Beginning): Promise<World> {
  const { operator, visitor, findings, look, run, companyId: tenantId, neighbourId } = beginning
  // In lower case, because the outbox is searched for exactly this text later, whatever letters
  // `run` has.
  const address = (name: string) => `${name}-${run}@robot.tillora.test`.toLowerCase()

  for (const [id, name, office] of [
    [tenantId, `Robot ${run}`, 'office'],
    [neighbourId, `Neighbour of robot ${run}`, 'neighbour'],
  ] as const) {
    // The ids come from the caller and are not read from the reply, so the caller knows them even
    // if a later step here fails.
    await operator.call('create-customer', {
      id,
      name,
      contactEmail: address(office),
      isVatRegistered: true,
      vatNumber: '4000000000',
    })
  }

  // Goes the way of an invited person: open the link, take the token, choose a password, sign in
  // with it. The doors that come back rest on that last sign-in and not on the token of the link,
  // so they prove that the password works.
  async function signInBy(email: string): Promise<Doors> {
    const [mail] = await look<{ body: string }>(
      'select body from internal.outbox where recipient = $1 order by id desc limit 1',
      [email],
    )
    // Keeps only the part from `verify` on, because `auth` puts the address and `/auth/v1/` in
    // front of it again.
    const link = /https?:\S+\/auth\/v1\/(verify\S+)/.exec(mail?.body ?? '')?.[1]
    if (!link) throw new Error(`No invitation has come to ${email}`)
    const reply = await visitor.auth(link, { method: 'GET' })
    // The token stands behind the `#` of the address to which the reply redirects, so the redirect
    // must not be followed. Without a `location` the stand-by address has no fragment, and the
    // error below is thrown.
    const fragment = new URL(reply.headers.get('location') ?? 'none:', 'http://none').hash.slice(1)
    const token = new URLSearchParams(fragment).get('access_token')
    if (!token) throw new Error(`The link in the invitation to ${email} opened nothing`)
    const password = newPassword()
    await visitor.as(token).auth('user', { method: 'PUT', body: { password } })
    const session = await visitor.auth('token?grant_type=password', { body: { email, password } })
    const { access_token } = (await session.json()) as { access_token?: string }
    if (!access_token) throw new Error(`${email} can't sign in with the password that was just chosen`)
    return visitor.as(access_token)
  }

  // `by` decides with whose rights the person is made. `branchId` is null for somebody who belongs
  // to the whole company.
  async function appoint(by: Doors, name: string, role: string, customerId: string, branchId: string | null) {
    const email = address(name)
    const body = { email, fullName: `Robot ${name}`, role, customerId, branchId }
    const { userId } = await by.call<{ userId: string }>('create-user', body)
    return { id: userId, doors: await signInBy(email) }
  }

  const { doors: owner } = await appoint(operator, 'owner', 'customer_admin', tenantId, null)
  const { doors: neighbour } = await appoint(operator, 'neighbour-owner', 'customer_admin', neighbourId, null)
  // Read with the owner's own rights and without a filter by company, so a branch of the neighbour
  // that showed up here would make the count 2 and not 1.
  const branches = await owner.read<{ id: string; book_id: string; terminals: { id: string }[] }>(
    'branches?select=id,book_id,terminals(id)',
  )
  const [branch] = branches
  findings.add(
    'entity_lifecycle',
    'A new company has a branch, a till and a book',
    'branches 1, tills 1, book yes',
    `branches ${branches.length}, tills ${branch?.terminals.length ?? 0}, book ${branch?.book_id ? 'yes' : 'no'}`,
    { severity: 'critical', proposedFix: 'See internal.open_first_branch and internal.equip_branch' },
  )
  // Comes after the finding, so that the fault is on record before the run ends. Nothing below
  // works without a branch and a till.
  if (!branch?.terminals[0]) throw new Error('The new company has no branch with a till')
  const branchId = branch.id
  // Branches with the same code count their orders together.
  await owner.update(`branches?id=eq.${branchId}`, { code: `ROBOT-${run}` })
  const terminalId = branch.terminals[0].id

  // The staff are made by the owner, not by the operator, which tries the owner's right to do so
  // as well.
  const cashier = await appoint(owner, 'cashier', 'branch_user', tenantId, branchId)
  const manager = await appoint(owner, 'manager', 'branch_manager', tenantId, branchId)
  // Has to come before `callManager`, which finds the manager by this code.
  await owner.call('manage-user', { action: 'set_pin', userId: manager.id, pin: MANAGER_PIN })
  findings.add(
    'workflow_auth',
    'Invited people choose a password, sign in and are who was invited',
    'Robot owner, Robot cashier, Robot manager',
    (await Promise.all([owner, cashier.doors, manager.doors].map(nameOf))).join(', '),
  )

  const { terminal } = await owner.call<{
    terminal: { terminal_code: string; username: string; password: string }
  }>('reset-terminal-password', { terminalId })
  const deviceId = `robot-${run}`
  const { username, password } = terminal
  const signIn = { username, password, device_id: deviceId }
  // Asked by nobody signed in, and before the owner signs the same device in below; the other way
  // round the device might be known already and the refusal would prove nothing.
  findings.add(
    'workflow_terminals',
    'A device becomes a till only in the presence of a manager',
    'DEVICE_UNKNOWN',
    await codeOf(() => visitor.call('authenticate-terminal', signIn)),
    { severity: 'critical' },
  )
  // The same name, password and device as just before, now through the doors of the owner.
  const signedIn = await owner.call<{ terminal: { terminal_code: string } }>('authenticate-terminal', signIn)
  findings.add(
    'workflow_terminals',
    'The till signs in with its own password',
    terminal.terminal_code,
    signedIn.terminal.terminal_code,
  )
  const till = { terminalId, branchId, customerId: tenantId, deviceId }
  // Goes through the visitor's doors, so `terminalAuth` alone says who is asking.
  const atTill: World['atTill'] = (action, fields) =>
    visitor.call('sync-terminal-data', { action, terminalAuth: till, ...fields })
  const callManager = async () => (await atTill('lookup_waiter_by_code', { code: MANAGER_PIN })).staff
  // Also leaves the manager standing at the till for the tests that come next.
  const staff = await callManager()
  findings.add(
    'workflow_auth',
    'The till knows a manager by their code',
    'Robot manager',
    staff?.full_name ?? 'nobody',
  )

  return {
    run,
    findings,
    tenantId,
    neighbourId,
    branchId,
    bookId: branch.book_id,
    terminalId,
    owner,
    neighbour,
    visitor,
    cashier: cashier.doors,
    cashierId: cashier.id,
    managerId: manager.id,
    callManager,
    atTill,
    till,
    look,
  }
}

/**
 * Asks the sign-in service who the holder of the token is, so it shows whether the session belongs
 * to the person who was invited.
 */
async function nameOf(doors: Doors): Promise<string> {
  const account = (await (await doors.auth('user', { method: 'GET' })).json()) as {
    user_metadata?: { full_name?: string }
  }
  return account.user_metadata?.full_name ?? 'nobody'
}

/**
 * The code or, without one, the words of a refusal; "done" where there was none. A backend in trouble has refused nothing, and
 * ends the test.
 */
export async function codeOf(ask: () => Promise<unknown>): Promise<string> {
  try {
    await ask()
    return 'done'
  } catch (error) {
    // Anything other than a `Refused`, such as a broken connection, is passed on as well, so it
    // can't be mistaken for the expected answer.
    if (!(error instanceof Refused) || error.status >= 500) throw error
    return typeof error.reply.code === 'string' ? error.reply.code : error.message
  }
}
