import type { FunctionReply } from '@/core/serverFunctions'
import { textFromBase64, toBase64 } from '@/shared/base64'
import { readTerminalSession } from '../terminalSession'
import { type CodeSalt, deriveStaffCode, newCodeSalt } from './staffCodes'

/*
 * The people who may sign in at the till of a branch without a connection. Their codes are kept as slow hashes:
 * the device's storage can be read by whoever holds the device.
 */

/** One member of staff on the device's roster. */
export type OfflineWaiter = FunctionReply<'terminal-offline-roster'>['waiters'][number]

/** Somebody whose code is known in clear, as after a sign-in or in the reply of an older backend. */
export type StaffWithCode = Pick<OfflineWaiter, 'id'> &
  Partial<Omit<OfflineWaiter, 'id' | 'full_name'>> & { full_name?: string | null; waiter_code: string }

export interface OfflineRoster {
  savedAt: string | null
  waiters: OfflineWaiter[]
}

const keyOf = (branchId: string) => `offline_waiters_${branchId}`

/** Deriving a code takes time, in which a refresh must not be overwritten by an older list. */
let lastTurn: Promise<unknown> = Promise.resolve()

function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = lastTurn.then(work)
  lastTurn = result.catch(() => {})
  return result
}

/** A device that has become the terminal of another branch holds a list that nobody keeps up to date. */
function isOfAnotherBranch(branchId: string): boolean {
  const own = readTerminalSession()?.branch_id
  return Boolean(own) && own !== branchId
}

export function hasOfflineWaiterRoster(branchId: string | null | undefined): boolean {
  try {
    return Boolean(branchId && localStorage.getItem(keyOf(branchId)))
  } catch {
    return false
  }
}

export const readOfflineRoster = (branchId: string): Promise<OfflineRoster> => inTurn(() => load(branchId))

export async function writeOfflineRoster(branchId: string, people: RosterPerson[]): Promise<void> {
  await inTurn(async () => store(branchId, await withVerifiers(people)))
}

/** As a backend sends them: newer ones send the hash of a code, older ones the code. */
export type RosterPerson = OfflineWaiter | StaffWithCode

async function load(branchId: string): Promise<OfflineRoster> {
  const { savedAt, waiters } = parse(branchId)
  if (!waiters.some((person) => 'waiter_code' in person)) {
    return { savedAt, waiters: waiters as OfflineWaiter[] }
  }
  const hashed = await withVerifiers(waiters)
  store(branchId, hashed)
  return { savedAt, waiters: hashed }
}

function parse(branchId: string): { savedAt: string | null; waiters: RosterPerson[] } {
  try {
    const stored = localStorage.getItem(keyOf(branchId)) ?? ''
    const { savedAt, waiters } = JSON.parse(stored.startsWith('{') ? stored : textFromBase64(stored))
    return { savedAt: savedAt ?? null, waiters: Array.isArray(waiters) ? waiters.filter(isUsable) : [] }
  } catch {
    return { savedAt: null, waiters: [] }
  }
}

function store(branchId: string, waiters: OfflineWaiter[]): void {
  try {
    const roster: OfflineRoster = { savedAt: new Date().toISOString(), waiters }
    localStorage.setItem(keyOf(branchId), toBase64(JSON.stringify(roster)))
  } catch {
    // Without room for it the till still signs people in online.
  }
}

const isUsable = (person: Partial<StaffWithCode> | null) =>
  Boolean(person?.id && (person.waiter_code || person.waiter_code_verifier))

const listOf = (value: unknown): string[] => (Array.isArray(value) ? value : [])

async function withVerifiers(people: RosterPerson[]): Promise<OfflineWaiter[]> {
  const usable = people.filter(isUsable)
  const salt = saltOf(usable)
  return Promise.all(usable.map((person) => toWaiter(person, salt)))
}

async function toWaiter(person: RosterPerson, salt: CodeSalt): Promise<OfflineWaiter> {
  const { id, full_name, phone, phone_mfa_verified_at, roles, manager_permissions } = person
  const code =
    'waiter_code' in person
      ? { ...salt, waiter_code_verifier: await deriveStaffCode(String(person.waiter_code), salt) }
      : { ...pickSalt(person), waiter_code_verifier: person.waiter_code_verifier }
  return {
    id,
    full_name: full_name || 'Staff',
    phone: phone ?? null,
    phone_mfa_verified_at: phone_mfa_verified_at ?? null,
    roles: listOf(roles),
    manager_permissions: listOf(manager_permissions),
    ...code,
  }
}

/** The salt that the others on the roster have, so that there is one derivation for all of them. */
function saltOf(people: Partial<CodeSalt>[]): CodeSalt {
  const known = people.find((person) => person.waiter_code_salt && person.waiter_code_iterations)
  return known ? pickSalt(known as CodeSalt) : newCodeSalt()
}

const pickSalt = ({ waiter_code_salt, waiter_code_iterations }: CodeSalt): CodeSalt => ({
  waiter_code_salt,
  waiter_code_iterations,
})

async function acceptedBy(waiters: OfflineWaiter[], code: string): Promise<OfflineWaiter[]> {
  const derived = new Map<string, string>()
  const accepted: OfflineWaiter[] = []
  for (const waiter of waiters) {
    const salt = `${waiter.waiter_code_salt}:${waiter.waiter_code_iterations}`
    if (!derived.has(salt)) derived.set(salt, await deriveStaffCode(code, waiter))
    if (derived.get(salt) === waiter.waiter_code_verifier) accepted.push(waiter)
  }
  return accepted
}

/** Who signs in with this code, with the code itself, as after a sign-in online. */
export async function findOfflineWaiterByCode(
  branchId: string | null | undefined,
  code: string,
): Promise<(OfflineWaiter & { waiter_code: string }) | null> {
  const typed = code.trim()
  if (!branchId || !typed || isOfAnotherBranch(branchId)) return null
  const { waiters } = await readOfflineRoster(branchId)
  const [waiter] = await acceptedBy(waiters, typed)
  return waiter ? { ...waiter, waiter_code: typed } : null
}

/**
 * Remembers somebody who has just signed in online. Rights that the caller doesn't know are kept from before, but
 * only his own: a code that was a manager's yesterday may be a waiter's today.
 */
export async function cacheOfflineWaiter(
  branchId: string | null | undefined,
  person: StaffWithCode,
): Promise<void> {
  if (!branchId || !person.id || !person.waiter_code) return
  await inTurn(async () => {
    const { waiters } = await load(branchId)
    const code = String(person.waiter_code)
    const replaced = new Set(await acceptedBy(waiters, code))
    const known = waiters.find(({ id }) => id === person.id)
    const given = Object.fromEntries(Object.entries(person).filter(([, value]) => value !== undefined))
    const merged = await toWaiter(
      { ...known, full_name: null, ...given, id: person.id, waiter_code: code },
      saltOf(waiters),
    )
    store(branchId, [...waiters.filter((each) => each.id !== person.id && !replaced.has(each)), merged])
  })
}
