/*
 * Tests mailed links end to end on one backend: a link is asked for through the client, read from
 * the stored mail, followed over plain HTTP, and judged by the page and fragment it leads to. All
 * tests share that backend and its database, so request counts and tokens carry over from one to
 * the next; a newly made person gives a test its own count per address. A mail must be read before
 * the next one to the same person is asked for, because the helper takes the first message and the
 * tests count on that being the newest.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import {
  type Backend,
  clientFor,
  messagesTo,
  newPerson,
  type Person,
  serviceClient,
  startTestBackend,
} from '../testing'
import { sendRecoveryLink } from './emailLinks'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

async function askForLink(email: string, redirectTo = `${backend.url}/reset-password`) {
  return (await clientFor(backend)).auth.resetPasswordForEmail(email, { redirectTo })
}

/**
 * Takes everything from "http" up to the next white space, so the link must stand free of
 * punctuation in the mail. Throws if there is no mail or no link in it.
 */
async function linkSentTo(email: string): Promise<string> {
  return /http\S+/.exec((await messagesTo(backend, email))[0]!.body)![0]
}

/** Where the link leads, and what the page there finds behind the "#". */
async function follow(link: string, method = 'GET') {
  // The redirect is not followed, because its Location header is what the tests examine.
  const response = await fetch(link, { redirect: 'manual', method })
  // The answer to HEAD has no Location; the stand-by address keeps the URL from throwing.
  const page = new URL(response.headers.get('location') ?? 'http://nowhere')
  return { page: page.origin + page.pathname, found: new URLSearchParams(page.hash.slice(1)) }
}

const countMails = async () =>
  (await backend.context.db.query<{ count: number }>('select count(*) from internal.outbox')).rows[0]!.count

describe('a link to a new password', () => {
  let person: Person
  // The first two tests share this person and ask for three links in all, which uses up the
  // `freeFailures` of 3 for one address.
  beforeAll(async () => {
    person = await newPerson(backend, 'branch_manager')
  })

  it('opens a session once, after a mail filter has looked at it', async () => {
    expect((await askForLink(person.email.toUpperCase())).error).toBeNull()
    const link = await linkSentTo(person.email)
    await follow(link, 'HEAD')

    const { page, found } = await follow(link)
    expect(page).toBe(`${backend.url}/reset-password`)
    expect(found.get('type')).toBe('recovery')
    const client = await clientFor(backend)
    await client.auth.setSession({
      access_token: found.get('access_token')!,
      refresh_token: found.get('refresh_token')!,
    })
    expect((await client.auth.updateUser({ password: 'a-new-password' })).error).toBeNull()
    const { data } = await client.auth.signInWithPassword({ email: person.email, password: 'a-new-password' })
    expect(data.user?.id).toBe(person.id)

    // Following the link deleted its token row, so the second visit finds nothing to redeem.
    expect((await follow(link)).found.get('error_code')).toBe('otp_expired')
  })

  it('works no longer once it is an hour old, replaced by a newer one, or meant for something else', async () => {
    await askForLink(person.email)
    const replaced = await linkSentTo(person.email)
    await askForLink(person.email)
    const link = await linkSentTo(person.email)
    await backend.context.db.query(`update auth.one_time_tokens set expires_at = now() - interval '1 second'`)
    // The replaced link matches no row, as the newer one overwrote its digest. The second has the
    // right digest but the wrong kind, which leaves the row in place for the last, whose time is
    // up. The last must stay last: redeeming deletes even an expired row.
    for (const tried of [replaced, link.replace('recovery', 'invite'), link]) {
      const { found } = await follow(tried)
      expect([found.get('error'), found.get('access_token')]).toEqual(['access_denied', null])
    }
  })

  it('never hands the session to another site', async () => {
    const { email } = await newPerson(backend, 'cashier')
    await askForLink(email, 'https://thief.example/reset-password')
    const link = new URL(await linkSentTo(email))
    // The target is checked again when the link is followed, so it is changed here after mailing.
    // Its path is "//thief.example/x", which would name a host if it were resolved as a relative
    // address instead of being set as a path.
    link.searchParams.set('redirect_to', 'https://thief.example//thief.example/x')
    expect((await follow(link.href)).page).toMatch(new RegExp(`^${backend.url}/`))
  })

  it('does not tell who has an account, not even by its limits', async () => {
    const { email } = await newPerson(backend, 'cashier')
    const replies = async (address: string) => {
      const all = []
      for (let count = 0; count < 6; count++) all.push((await askForLink(address)).error?.code ?? 'sent')
      return all
    }
    const known = await replies(email)
    const mails = await countMails()
    expect(await replies('nobody@example.co.za')).toEqual(known)
    // Without this, two lists of nothing but "sent" would pass as equal and the limits would go
    // untested.
    expect(known).toContain('over_email_send_rate_limit')
    expect(await countMails()).toBe(mails)
  })
})

it('fills no mailbox with links, however patient a stranger is, and leaves some to its owner elsewhere', async () => {
  const { email } = await newPerson(backend, 'cashier')
  const ask = async (address: string) => {
    // Clears the short-term counts, so that the refusal below comes from the daily limit of 6 from
    // one place.
    await backend.context.db.query('delete from internal.failed_attempts')
    return sendRecoveryLink(backend.context, { email, address }).catch((error) => error.status)
  }
  for (let count = 0; count < 6; count++) expect(await ask('stranger')).toBeUndefined()
  expect(await ask('stranger')).toBe(429)
  expect(await ask('owner')).toBeUndefined()
  // Six for the stranger and one for the owner; the refused request queued nothing.
  expect(await messagesTo(backend, email)).toHaveLength(7)
})

describe('an invitation', () => {
  const redirectTo = 'https://anything.example/accept-invite'

  it('lets a new person in by the newest mail, under the name they were invited with', async () => {
    const { admin } = serviceClient(backend).auth
    const email = 'nomsa@example.co.za'
    const options = { data: { full_name: 'Nomsa Sithole' }, redirectTo }
    await admin.inviteUserByEmail(email, options)
    const first = await linkSentTo(email)
    await admin.inviteUserByEmail(email, options)
    expect((await follow(first)).found.get('error')).toBe('access_denied')

    // Following this link also confirms the address, which is why the next invitation is refused.
    const { page, found } = await follow(await linkSentTo(email))
    expect(page).toBe(`${backend.url}/accept-invite`)
    const { data } = await (await clientFor(backend)).auth.getUser(found.get('access_token')!)
    expect(data.user).toMatchObject({ email, user_metadata: { full_name: 'Nomsa Sithole' } })
    // Who has accepted signs in with the password; an invitation would be a second way in.
    expect((await admin.inviteUserByEmail(email, options)).error?.code).toBe('email_exists')
  })

  it('is sent by the server only', async () => {
    const client = await clientFor(backend, await newPerson(backend, 'customer_admin'))
    expect((await client.auth.admin.inviteUserByEmail('x@example.co.za')).error?.code).toBe('not_admin')
  })
})
