import { z } from 'zod'
import { countFailure, type Guarded, secondsToWait } from '../../auth/throttle'
import type { Sql } from '../../db/database'
import { digestOf, newSecret } from '../codes/secrets'
import { type FunctionCall, Refusal } from '../runtime/define'
import { deviceOf } from './device'
import { type Telling, tellOfNewWayIn } from './newWayIn'

/** What the face models make of a face. */
const NUMBERS = 128
/** Two people on one photo are 0.51 apart, and two looks of one person rarely more than 0.4. */
const SAME_PERSON_BELOW = 0.45
/** Bad light fails a few times in a row. */
const FREE_FAILURES = 5

/** The same for whoever is unknown, has no face here or looks too different: a distance would say how to come closer. */
const NOT_RECOGNISED = 'Face not recognised. Try again in better light, or use your password.'

export const template = z.array(z.number()).length(NUMBERS)
export const browserSecret = z.string().max(200)

export const enrolment = z.object({
  embedding: template,
  sample_count: z.int().min(1).max(20),
  /** What this browser got for an earlier face of the same person. */
  browser_secret: browserSecret.optional(),
})

interface Enrolled extends z.output<typeof enrolment> {
  userId: string
  deviceLabel: string
  /** False until the person himself has signed in here with his password. */
  isConfirmed: boolean
}

/**
 * Keeps a face and answers the secret by which its browser is known. The page says whose face it saw, and anybody can
 * send the numbers of a photo: so a face opens nothing but the browser in which it was enrolled.
 */
export async function enrolFace(
  call: Telling & Pick<FunctionCall<unknown>, 'request'>,
  { userId, embedding, sample_count, browser_secret, deviceLabel, isConfirmed }: Enrolled,
): Promise<string> {
  const { sql, request } = call
  if (await isOperator(sql, userId)) {
    throw new Refusal('Accounts of the platform’s staff can’t be opened by a face.')
  }
  const isKnown = browser_secret && (await facesHere(sql, userId, browser_secret)).length > 0
  const secret = isKnown ? browser_secret : newSecret()
  await sql.query(
    `insert into face_credentials
       (user_id, embedding, sample_count, browser_digest, device_label, user_agent, confirmed_at)
     values ($1, $2, $3, $4, $5, $6, case when $7 then now() end)`,
    [
      userId,
      JSON.stringify(embedding),
      sample_count,
      await digestOf(secret),
      deviceLabel,
      deviceOf(request).userAgent,
      isConfirmed,
    ],
  )
  if (isConfirmed) await tellOfFace(call, userId)
  return secret
}

const tellOfFace = (call: Telling, userId: string) =>
  tellOfNewWayIn(call, userId, {
    subject: 'A face opens your Tillora account',
    text: 'Somebody who was signed in with your account has enrolled a face, which can now sign in without your password in the browser that it was enrolled in.',
  })

/** He has the whole platform in his hands, and photos of people are easy to come by. */
async function isOperator(sql: Sql, userId: string): Promise<boolean> {
  const { rows } = await sql.query('select from user_roles where user_id = $1 and access.rank(role) = 0', [
    userId,
  ])
  return rows.length > 0
}

interface Face {
  id: string
  embedding: number[]
  isConfirmed: boolean
}

async function facesHere(sql: Sql, userId: string, secret: string): Promise<Face[]> {
  const { rows } = await sql.query<Face>(
    `select id, embedding, confirmed_at is not null as "isConfirmed" from face_credentials
     where user_id = $1 and browser_digest = $2`,
    [userId, await digestOf(secret)],
  )
  return rows
}

/** The faces that others have enrolled for somebody in this browser, once he has entered his password and said whose they are. */
export async function settleFaces(
  call: Telling,
  userId: string,
  { browser_secret, are_own }: { browser_secret: string; are_own: boolean },
): Promise<void> {
  const { affected } = await call.sql.query(
    `${are_own ? 'update face_credentials set confirmed_at = now()' : 'delete from face_credentials'}
     where user_id = $1 and browser_digest = $2 and confirmed_at is null`,
    [userId, await digestOf(browser_secret)],
  )
  if (affected && are_own) await tellOfFace(call, userId)
}

interface Shown {
  email: string
  embedding: number[]
  browser_secret: string
}

export async function ownerOfFace(
  { sql, accounts, keep }: Pick<FunctionCall<unknown>, 'sql' | 'accounts' | 'keep'>,
  { email, embedding, browser_secret }: Shown,
): Promise<string> {
  const account = await accounts.find('email', email)
  const faces = account ? await facesHere(sql, account.id, browser_secret) : []
  if (!account || !faces.length || (await isOperator(sql, account.id))) throw new Refusal(NOT_RECOGNISED)
  if (!faces.some(({ isConfirmed }) => isConfirmed)) {
    throw new Refusal('Sign in with your password once. From then on your face opens this browser.')
  }
  // Only whoever has this browser gets here: a stranger can't keep anybody out by failing in his name.
  const guesses: Guarded = { key: `face of ${account.id}`, freeFailures: FREE_FAILURES }
  await sql.query('select pg_advisory_xact_lock(hashtext($1))', [guesses.key])
  if ((await secondsToWait(sql, [guesses])) > 0) {
    throw new Refusal('Too many attempts. Please wait a minute, or use your password.')
  }
  const face = faces.find(
    ({ isConfirmed, embedding: enrolled }) =>
      isConfirmed && distanceBetween(enrolled, embedding) < SAME_PERSON_BELOW,
  )
  if (!face) {
    await countFailure(sql, [guesses])
    await keep()
    throw new Refusal(NOT_RECOGNISED)
  }
  await sql.query('update face_credentials set last_used_at = now() where id = $1', [face.id])
  return account.id
}

const distanceBetween = (one: readonly number[], other: readonly number[]): number =>
  Math.hypot(...one.map((value, place) => value - other[place]!))
