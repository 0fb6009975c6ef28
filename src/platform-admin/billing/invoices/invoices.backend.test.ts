import { afterAll, expect, it, vi } from 'vitest'
import { callServerFunction } from '@/core/serverFunctions'
import { mailBillPapers } from '../../../../backend/billing/mailPapers'
import { insert } from '../../../../backend/schema/openSchema'
import { clientFor, newPerson, startTestBackend } from '../../../../backend/testing'
import { saveDebtor } from './debtors'
import { issueInvoice, markPaid } from './invoices'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const settings = {
  VITE_OWNER_NAME: 'Tillora (Pty) Ltd',
  VITE_OWNER_VAT_NUMBER: '4990000001',
  OWNER_BANK_ACCOUNT: '62000000001',
  TILLORA_PUBLIC_URL: 'https://tillora.example',
}
const backend = await startTestBackend({ settings })
const { db, setting } = backend.context
const client = await clientFor(backend, await newPerson(backend, 'global_admin'))
core.backendClient = client
afterAll(() => backend.close())

const rows = async <Row>(text: string, ...params: unknown[]) => (await db.query<Row>(text, params)).rows

async function subscribe(code: string, row = {}) {
  const contact_email = `${code.toLowerCase()}@shop.test`
  const company = await insert(db, 'customers', { name: `Shop ${code}`, code, contact_email })
  const [plan] = await rows<{ id: string }>(`select id from subscription_plans where slug = 'build'`)
  const subscription = await insert(db, 'tenant_subscriptions', {
    tenant_id: company,
    plan_id: plan!.id,
    status: 'active',
    next_billing_date: '2027-03-01',
    ...row,
  })
  return { company, subscription }
}

const readInvoices = async (company: string) =>
  (
    await client
      .from('subscription_papers')
      .select()
      .eq('tenant_id', company)
      .order('created_at')
      .order('document_type', { ascending: true })
      .throwOnError()
  ).data

/** The mails that went to an address since the last question. */
async function mailsTo(address: string) {
  await Promise.all([mailBillPapers(db, setting), mailBillPapers(db, setting)])
  const mails = await rows<{ subject: string; body: string; attachments: { filename: string }[] }>(
    'select subject, body, attachments from internal.outbox where recipient = $1 order by id',
    address,
  )
  await rows('delete from internal.outbox where recipient = $1', address)
  return mails
}

it('issues one paper of a kind for a bill, mails it whenever somebody asks, and takes its payment once', async () => {
  const { company, subscription } = await subscribe('ONE', {
    discount_percent: 20,
    discount_amount: 50,
    admin_notes: 'Order 77',
  })
  const issue = (document_type: 'proforma' | 'tax_invoice') =>
    issueInvoice({ tenant_subscription_id: subscription, document_type })
  await expect(issue('tax_invoice')).rejects.toThrow('Nothing has been paid')
  for (let time = 0; time < 2; time++) {
    expect(await issue('proforma')).toEqual({ invoice_number: 'PRO-ONE-000001', mailed_to: 'one@shop.test' })
    expect(await mailsTo('one@shop.test')).toMatchObject([
      {
        subject: 'Pro Forma Invoice PRO-ONE-000001 from Tillora (Pty) Ltd',
        body: expect.stringContaining('https://tillora.example/dashboard?tab=my-subscription'),
        attachments: [{ filename: 'Pro_Forma_Invoice_PRO-ONE-000001.pdf' }],
      },
    ])
  }
  const [proforma] = (await readInvoices(company)) as { id: string }[]
  const { paper } = await callServerFunction('subscription-paper', { invoice_id: proforma!.id })
  expect(paper).toMatchObject({
    title: 'Pro Forma Invoice',
    seller: { name: 'Tillora (Pty) Ltd', identifiers: [{ value: '4990000001' }] },
    buyer: { name: 'Shop ONE' },
    bank: { account_number: '62000000001', reference: 'PRO-ONE-000001' },
    layout: { header_note: 'For 01 Mar 2027 to 30 Mar 2027. Due on 01 Mar 2027.', footer_note: 'Order 77' },
  })
  // 1 499 without VAT, less a fifth and R50 with it.
  expect(paper.totals).toEqual({
    subtotalExcl: 1155.72,
    vatGroups: [{ rate: 15, vat: 173.36 }],
    totalIncl: 1329.08,
  })
  const sum = paper.lines.reduce((total, line) => total + line.line_total_excl, 0)
  expect(sum).toBeCloseTo(paper.totals.subtotalExcl, 2)

  expect(await Promise.all([markPaid(proforma!), markPaid(proforma!)])).toEqual([true, false])
  expect(await readInvoices(company)).toMatchObject([
    { invoice_number: 'PRO-ONE-000001', status: 'paid' },
    { invoice_number: 'INV-ONE-000001', status: 'paid', amount: 1329.08 },
  ])
  // It goes out by itself, and again when somebody asks.
  expect(await mailsTo('one@shop.test')).toHaveLength(1)
  expect(await issue('tax_invoice')).toMatchObject({ invoice_number: 'INV-ONE-000001' })
  expect(await mailsTo('one@shop.test')).toMatchObject([
    { subject: expect.stringContaining('INV-ONE-000001') },
  ])
})

it('says on a pro forma that is issued again what was agreed since, and why it could not be collected', async () => {
  const { company, subscription } = await subscribe('NEW')
  const issue = async () => {
    await issueInvoice({ tenant_subscription_id: subscription, document_type: 'proforma' })
    const [mail] = await mailsTo('new@shop.test')
    return [mail!.body, (await readInvoices(company)).map(({ amount }) => amount)]
  }
  expect(await issue()).toEqual([expect.stringMatching(/R1.723.85 /), [1723.85]])
  await rows('update tenant_subscriptions set discount_percent = 20 where id = $1', subscription)
  expect(await issue()).toEqual([expect.stringMatching(/R1.379.08 /), [1379.08]])
  await rows(
    `select internal.note_unpaid(id, 'Insufficient funds') from subscription_billing_runs where tenant_subscription_id = $1`,
    subscription,
  )
  const [mail] = await mailsTo('new@shop.test')
  expect(mail!.body).toContain('could not be collected: Insufficient funds.')
})

it.each([
  [{ next_billing_date: null }, 'next billing date'],
  [{ cancellation_requested_at: '2027-01-01' }, 'was cancelled'],
  [{ plan_id: null }, 'No price'],
  [{ discount_percent: 100 }, 'costs nothing'],
])('issues no pro forma where nothing falls due: %o', async (row, reason) => {
  const { subscription } = await subscribe(crypto.randomUUID().slice(0, 6), row)
  const order = { tenant_subscription_id: subscription, document_type: 'proforma' as const }
  await expect(issueInvoice(order)).rejects.toThrow(reason)
})

it('keeps to what a debtor wants, and passes over an address that no mail reaches', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const names = ['Shop TWO', 'Shop FAR', 'Shop for show']
  const { company } = await subscribe('TWO')
  const far = await subscribe('FAR')
  await rows(`update customers set contact_email = 'nobody@shop.invalid' where id = $1`, far.company)
  await insert(db, 'customers', { name: 'Shop for show', code: 'SHOW', is_demo: true })
  const read = async () =>
    (await client.from('billed_companies').select().in('client', names).order('client').throwOnError()).data
  const found = await read()
  expect(found.map(({ client }) => client)).toEqual(['Shop FAR', 'Shop TWO'])
  expect(found[1]).toMatchObject({ mailed_to: 'two@shop.test', billing_email: null })

  const changes = {
    billing_email: 'accounts@two.test',
    payment_method: 'debit_order',
    bank_account_number: '123',
    send_tax_invoice: false,
  }
  await saveDebtor({ id: found[1]!.id!, isNew: false, changes, seen: { billing_email: null } })
  expect((await read())[1]).toMatchObject(changes)
  expect(await rows('select payment_method from tenant_subscriptions where tenant_id = $1', company)).toEqual(
    [{ payment_method: 'debit_order' }],
  )
  await rows(`update platform_settings set billing_from = '2027-01-01'`)
  await rows(`select internal.open_bills('2027-02-22T12:00Z')`)
  expect(await mailsTo('accounts@two.test')).toHaveLength(1)
  const [bill] = (await readInvoices(company)) as { id: string }[]
  await markPaid(bill!)
  expect(await mailsTo('accounts@two.test')).toEqual([])
  expect(
    await rows('select status, error_message from email_audit_log where tenant_id = $1', far.company),
  ).toMatchObject([{ status: 'failed', error_message: expect.stringContaining('nobody@shop.invalid') }])
})
