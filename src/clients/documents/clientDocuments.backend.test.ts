/*
 * Runs the document functions against a real test backend, from upload through listing and opening
 * to the tidying up of files. The client module is replaced by one shared object, and putting
 * another client into it signs in another person for the calls that follow, so the order of those
 * switches matters. Links end up in a fake window, from which the tests pick them up and follow
 * them. Time passes by changing dates in the database rather than by waiting.
 */
import { afterAll, describe, expect, it, vi } from 'vitest'
import { insert as insertInto } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, newTenant, type Person, startTestBackend } from '../../../backend/testing'
import { runTimedJob, TIMED_JOBS } from '../../../backend/timedJobs'
import { sha256Hex } from '../../shared/stableJson'
import { addDays, sastDateString } from '../../shared/tradingDay'
import {
  documentsOf,
  expiryState,
  faultOf,
  formatFileSize,
  type NewDocument,
  openDocument,
  uploadDocument,
} from './clientDocuments'

/**
 * Mocks are set up before the imports run, so the object they hand out must be hoisted with them.
 * It is filled in later, once the backend is up and somebody has signed in.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown, BACKEND_URL: '' }))
vi.mock('@/core/backendClient', () => core)
vi.mock('@/core/refusals', () => ({ noteRefusal: () => {} }))

const backend = await startTestBackend()
afterAll(() => backend.close())
core.BACKEND_URL = backend.url
const { db } = backend.context
const opened = vi.fn()
// Stands in for the browser's window: the address that a tab would be sent to is recorded in
// opened instead.
vi.stubGlobal('window', { open: () => ({ location: { replace: opened }, close() {} }) })

const PDF = '%PDF-1.7 a licence'
const pdf = (text = PDF) => new File([text], 'Copy of ID.pdf', { type: 'application/pdf' })
/**
 * Passes faultOf as it stands: a sensitive type with a lawful basis. Each test changes only what
 * it is about.
 */
const document = (more: Partial<NewDocument> = {}): NewDocument => ({
  file: pdf(),
  type: 'id_document',
  issuedOn: '',
  expiresOn: '2031-05-01',
  lawfulBasis: 'consent',
  ...more,
})

const OPTIONS = ['docs.client_documents', 'docs.client_id_documents']

/**
 * Makes a new company with one client and the given options, and signs in its customer_admin. As
 * each call has a company of its own, lists start empty and tests don't meet each other's
 * documents.
 */
async function openShop(options = OPTIONS) {
  const tenant = await newTenant(backend)
  const clientId = await insertInto(db, 'fin_customers', { tenant_id: tenant.id, name: 'Thandi' })
  for (const option_key of options) {
    await insertInto(db, 'company_options', { tenant_id: tenant.id, option_key, enabled: true })
  }
  // Replaces the shared client, so it holds for all later calls and not just for the next one.
  const as = async (person: Person) => {
    core.backendClient = await clientFor(backend, person)
  }
  await as(tenant.people.customer_admin)
  return { tenant, clientId, as }
}

/**
 * Calls the query function directly, without a cache or retries. The cast drops the context
 * argument, which the list's function doesn't use.
 */
const queryOf = <Result>({ queryFn }: { queryFn?: unknown }) => (queryFn as () => Promise<Result>)()
const listOf = (clientId: string) => queryOf<{ id: string }[]>(documentsOf(clientId))
/**
 * Reads the latest address that was opened, so openDocument must have finished first.
 */
const linkTo = async (id: string): Promise<string> => {
  await openDocument(id)
  return String(opened.mock.lastCall![0])
}
/**
 * Doesn't follow the redirect, so that the status of the link itself can be checked: 302 when it
 * works, 410 when it is spent.
 */
const follow = (link: string) => fetch(link, { redirect: 'manual' })

it('opens a document once for each look, and notes who looked', async () => {
  const { tenant, clientId } = await openShop()
  await uploadDocument(clientId, document())
  const [stored] = await listOf(clientId)
  const link = await linkTo(stored!.id)
  const answer = await follow(link)
  const file = await fetch(answer.headers.get('location')!)
  expect(await file.text()).toBe(PDF)
  expect(file.headers.get('content-disposition')).toContain('inline')
  // Somebody finds it in the history of the browser.
  expect((await follow(link)).status).toBe(410)
  // A new link that nobody has followed, so its 410 can only come from having expired.
  const late = await linkTo(stored!.id)
  await db.query(`update internal.document_links set expires_at = now() - interval '1 second'`)
  expect((await follow(late)).status).toBe(410)

  const { rows } = await db.query(
    `select user_id, new_data from audit_logs where record_id = $1 and action_type = 'client_document_opened'`,
    [stored!.id],
  )
  // Two links were made but only one look succeeded, and there is one entry: it is the look that
  // is noted, not the making of a link.
  expect(rows).toEqual([
    {
      user_id: tenant.people.customer_admin.id,
      new_data: { client_id: clientId, document_type: 'id_document' },
    },
  ])
})

describe('what somebody has no right to', () => {
  it('is neither listed nor opened, nor can he add to it', async () => {
    const { tenant, clientId, as } = await openShop()
    await uploadDocument(clientId, document())
    const [stored] = await listOf(clientId)
    // Keeps the administrator's client with its token, because the loop below puts others in its
    // place.
    const owner = core.backendClient
    const neighbour = await newTenant(backend)
    // Has the same role as the branch manager among the strangers. Only the row in
    // user_permissions sets him apart, which shows that the right decides and not the role.
    const granted = await newPerson(backend, 'branch_manager', {
      tenantId: tenant.id,
      branchId: tenant.branchId,
    })
    await insertInto(db, 'user_permissions', {
      user_id: granted.id,
      permission: 'manage_customers',
      customer_id: tenant.id,
      branch_id: tenant.branchId,
    })
    const strangers = {
      cashier: tenant.people.cashier,
      'branch manager': tenant.people.branch_manager,
      'HR manager': await newPerson(backend, 'hr_manager', { tenantId: tenant.id }),
      'neighbour company': neighbour.people.customer_admin,
    }
    for (const [who, person] of Object.entries(strangers)) {
      await as(person)
      // Reading fails quietly with an empty list, while opening and uploading are refused aloud.
      expect(await listOf(clientId), who).toEqual([])
      await expect(openDocument(stored!.id), who).rejects.toThrow('no right')
      await expect(uploadDocument(clientId, document()), who).rejects.toThrow('no right')
    }
    await as(granted)
    expect(await listOf(clientId)).toHaveLength(1)
    expect((await follow(await linkTo(stored!.id))).status).toBe(302)
    // Shut out by a new password, somebody still has a token for up to an hour.
    await db.query('delete from auth.sessions where user_id = $1', [tenant.people.customer_admin.id])
    core.backendClient = owner
    await expect(openDocument(stored!.id)).rejects.toThrow('sign in')
    // Where the files lie is the server's business.
    const { data } = await (await clientFor(backend, granted)).from('client_documents').select('storage_path')
    expect(data).toEqual([{ storage_path: null }])
  })
})

it('keeps what the company has opted in to, and says which option is missing', async () => {
  // Without any option both kinds are refused, but with different words: the ID copy gets the
  // sentence about opting in, the contract one that names its option. With the general option
  // alone, a contract is kept and a proof of address still isn't.
  const neither = await openShop([])
  await expect(uploadDocument(neither.clientId, document())).rejects.toThrow(
    'This tenant has not opted in to storing ID copies or proof of address.',
  )
  const contract = document({ type: 'contract' })
  await expect(uploadDocument(neither.clientId, contract)).rejects.toThrow('“Client Documents”')
  const { clientId } = await openShop(['docs.client_documents'])
  await expect(uploadDocument(clientId, document({ type: 'proof_of_address' }))).rejects.toThrow('opted in')
  await uploadDocument(clientId, contract)
  // Chosen for an ID copy, before the type was changed.
  const { rows } = await db.query('select lawful_basis from client_documents where client_id = $1', [
    clientId,
  ])
  // The contract was sent with the basis "consent" from the default document. It isn't a sensitive
  // type, so uploadDocument leaves the basis out.
  expect(rows).toEqual([{ lawful_basis: null }])
})

describe('an upload', () => {
  // Takes the steps of uploadDocument one by one, so that a test can stop between them, send
  // something else or confirm twice. The size announced is that of PDF, 18 bytes, whatever the
  // content. The checksum is that of the content unless confirm is given another.
  async function begin(content: string) {
    const { clientId } = await openShop()
    const client = core.backendClient as Awaited<ReturnType<typeof clientFor>>
    const ask = async (name: string, body: object) => (await client.functions.invoke(name, { body })).data
    const { uploadUrl, uploadHeaders, documentId } = await ask('gcs-signed-upload', {
      clientId,
      documentType: 'licence',
      fileName: 'licence.pdf',
      mimeType: 'application/pdf',
      sizeBytes: PDF.length,
    })
    const put = (body: string, headers = uploadHeaders) => fetch(uploadUrl, { method: 'PUT', headers, body })
    const confirm = async (of = content) =>
      ask('gcs-confirm-upload', { documentId, checksumSha256: await sha256Hex(of) })
    return { clientId, documentId, put, confirm, content }
  }
  // Counts what the store holds, whatever the document's own row says. Stored names end in the
  // document's id.
  const filesOf = async (documentId: string) =>
    (await db.query('select from storage.objects where name like $1', [`%${documentId}`])).rows.length
  // Runs the one job that throws files away, at once and without its timetable. Some jobs have no
  // name, hence the check before the comparison.
  const tidyUp = async () => {
    for (const job of TIMED_JOBS) {
      if ('name' in job && job.name === 'discarded documents') {
        await runTimedJob(db, job, backend.context.setting)
      }
    }
  }
  // Makes the upload look older, as the job goes by its age.
  const hoursAgo = (documentId: string, hours: number) =>
    db.query(`update client_documents set created_at = now() - make_interval(hours => $2) where id = $1`, [
      documentId,
      hours,
    ])

  it('counts once the store holds the very file, and can not be replaced', async () => {
    // The order matters: a confirmation before the file has arrived fails and lists nothing, and
    // the two refused uploads leave the place free for the right one. Once the file is there, a
    // second upload gets 412.
    const { clientId, put, confirm } = await begin(PDF)
    expect(await confirm()).toMatchObject({ success: false })
    expect(await listOf(clientId)).toEqual([])
    expect((await put(PDF, { 'content-type': 'text/html' })).status).toBe(403)
    // One byte more than 10 × 1024 × 1024.
    expect((await put('x'.repeat(10 * 1024 * 1024 + 1))).status).toBe(400)
    expect((await put(PDF)).status).toBe(200)
    expect(await confirm()).toEqual({ success: true })
    expect((await put('%PDF-1.7 another one')).status).toBe(412)
    // The first answer may have been lost.
    expect(await confirm()).toEqual({ success: true })
    expect(await listOf(clientId)).toHaveLength(1)
  })

  // All three announce 18 bytes, and each breaks something else. The first delivers 15 bytes
  // against the checksum of the whole file. The second delivers 27 with a matching checksum. The
  // third has 18 bytes and a matching checksum too, so only its content gives it away.
  it.each([
    ['damaged on its way', '%PDF-1.7 a lice', PDF],
    ['of another size than was said', `${PDF} and more`, `${PDF} and more`],
    ['no PDF at all', '<script></script> ', '<script></script> '],
  ])('that is %s is thrown away with its file', async (_, arrived, meant) => {
    const { documentId, put, confirm } = await begin(meant)
    await put(arrived)
    // An hour is far short of the day that a forgotten upload is given, so it is the failed
    // confirmation that gets the file removed.
    await hoursAgo(documentId, 1)
    expect(await confirm()).toMatchObject({ success: false })
    // The refusal itself leaves the file where it is; the job takes it away.
    expect(await filesOf(documentId)).toBe(1)
    await tidyUp()
    expect(await filesOf(documentId)).toBe(0)
  })

  it('that nobody confirms is gone after a day, and the file of a deleted client with him', async () => {
    const forgotten = await begin(PDF)
    const kept = await begin(PDF)
    for (const { put } of [forgotten, kept]) await put(PDF)
    await kept.confirm()
    // Both are equally old, so only the confirmation tells them apart.
    for (const { documentId } of [forgotten, kept]) await hoursAgo(documentId, 25)
    await tidyUp()
    expect([await filesOf(forgotten.documentId), await filesOf(kept.documentId)]).toEqual([0, 1])
    // Deleting the client doesn't touch the store at once; the file goes with the next run of the
    // job.
    await db.query('delete from fin_customers where id = $1', [kept.clientId])
    await tidyUp()
    expect(await filesOf(kept.documentId)).toBe(0)
  })
})

it('says before anything is sent what is wrong with a document', () => {
  // Pretends a size, so that no file of 10 MB has to be made.
  const sized = (size: number) => Object.defineProperty(pdf(), 'size', { value: size })
  const gif = new File(['GIF89a'], 'id.gif', { type: 'image/gif' })
  // The first fault wins: the GIF without a basis is told about its format. The limit itself,
  // 10,485,760 bytes, is still allowed.
  const cases: [Partial<NewDocument>, string | null][] = [
    [{ file: null }, 'Choose a file'],
    [{ file: sized(10_485_760) }, null],
    [{ file: sized(10_485_761) }, 'File exceeds 10 MB'],
    [{ file: gif, lawfulBasis: '' }, 'Only JPEG, PNG, WebP or PDF are allowed'],
    [{ lawfulBasis: '' }, 'Select a lawful basis'],
    [{ lawfulBasis: '', type: 'contract' }, null],
  ]
  for (const [more, fault] of cases) expect(faultOf(document(more))).toBe(fault)
})

it('writes sizes and how long a document is good', () => {
  expect([null, 0, 1023, 1536, 1_048_576].map(formatFileSize)).toEqual([
    '',
    '0 B',
    '1023 B',
    '1.5 KB',
    '1.00 MB',
  ])
  const today = sastDateString()
  // A document is still good on its last day, so 0 days is "soon" and not "now". The warning
  // includes day 30 and ends before day 31.
  const needs = [-1, 0, 30, 31].map((days) => expiryState(addDays(today, days)).needs)
  expect(needs).toEqual(['now', 'soon', 'soon', undefined])
})
