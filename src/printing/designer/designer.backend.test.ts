/*
 * Runs the reading and saving of both designers against a test backend with real roles, to prove
 * who may change which design and what happens when two people edit at once. Each test gets a new
 * tenant with one receipt template for the whole company. signIn decides as whom the code under
 * test acts, while `head` stays the company admin's client for looking at the rows.
 */
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { type Client, clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import { loadTemplate } from '../templates/loadTemplate'
import { DEFAULT_TEMPLATES, type SlipType, type TemplateBlock } from '../templates/slipTemplates'
import { readReceiptDesign, saveReceiptDesign } from './receiptDesign'
import { readSlipDesign, saveSlipDesign, slipSchemaOf } from './slipDesign'

/**
 * vi.mock is lifted above the imports, so the object it returns has to be hoisted as well. It
 * begins without a client; signIn puts one in.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

let tenant: Tenant
let ofBranch: { tenantId: string; branchId: string }
let ofCompany: { tenantId: string; branchId: null }
let head: Client
let userId: string

/**
 * Changes both the shared client and userId, so whatever is opened or saved afterwards runs as
 * this person, even a form that was opened before.
 */
async function signIn(role: 'branch_manager' | 'customer_admin') {
  userId = tenant.people[role].id
  const client = await clientFor(backend, tenant.people[role])
  core.backendClient = client
  return client
}

// The footer is 320 characters long (8 times 40), which the first test needs for its comparison of
// long texts.
beforeEach(async () => {
  tenant = await newTenant(backend)
  ofBranch = { tenantId: tenant.id, branchId: tenant.branchId }
  ofCompany = { tenantId: tenant.id, branchId: null }
  head = await signIn('customer_admin')
  await head.from('receipt_templates').insert({
    customer_id: tenant.id,
    template_name: 'All',
    business_name: 'Café Zoë',
    tax_number: '4010203040',
    footer_text: 'Dankie! '.repeat(40),
    is_default: true,
  })
})

/**
 * Ordered by creation, so the company's template from the setup comes first and a branch's own
 * follows it.
 */
const templates = async () =>
  (await head.from('receipt_templates').select().eq('customer_id', tenant.id).order('created_at')).data!

/** The form as somebody has it open. What he changes is sent as the form sends it. */
async function openReceipt(owner: typeof ofBranch | typeof ofCompany) {
  const { design, ...found } = await readReceiptDesign(owner, tenant.branchId, userId)
  return {
    ...found,
    design,
    save(changes: Record<string, unknown>) {
      // What stood in the changed fields when the form was opened, with null for a missing one.
      // Saving again from the same opened form sends the same old values.
      const seen = Object.fromEntries(
        Object.keys(changes).map((name) => [name, design[name as keyof typeof design] ?? null]),
      )
      const values = { ...design, ...changes }
      return saveReceiptDesign(
        owner,
        'Bree Street',
      )({ id: design.id!, isNew: false, values, changes, seen } as never)
    },
  }
}

// Both forms are opened before either is saved, so both have seen the first footer. The tax number
// goes through because nobody else touched it; the footer is refused because it now differs from
// what was seen. Repeating the first save passes although its `seen` is out of date, since the
// stored text is already the wanted one.
it('keeps what two people have changed in one receipt, and tells the second of the same text', async () => {
  const [one, other] = [await openReceipt(ofCompany), await openReceipt(ofCompany)]
  await one.save({ footer_text: 'Tot siens!', show_loyalty_qr: false })
  await other.save({ tax_number: '4999999999' })
  // Too long to be compared by the request itself.
  await expect(other.save({ footer_text: 'See you!' })).rejects.toThrow('Somebody else has changed this')
  // An answer was lost, and he tries again.
  await one.save({ footer_text: 'Tot siens!' })
  expect(await templates()).toMatchObject([
    { footer_text: 'Tot siens!', tax_number: '4999999999', show_loyalty_qr: false, branch_id: null },
  ])
})

it('begins a branch’s receipt with what it prints, and makes one design of it for all who begin', async () => {
  await signIn('branch_manager')
  const [one, other] = [await openReceipt(ofBranch), await openReceipt(ofBranch)]
  expect(one.isStored).toBe(false)
  // Opening the form must not create a row: the company's template is still alone.
  expect(await templates()).toHaveLength(1)
  await one.save({ header_text: 'Winter menu' })
  await other.save({ business_phone: '021 555 0142' })
  // The first row is the company's. The expected list has one entry, so a second design for the
  // branch would fail here; both changes must be in the same row, beside the name and tax number
  // taken over from the company.
  expect((await templates()).slice(1)).toMatchObject([
    {
      branch_id: tenant.branchId,
      business_name: 'Café Zoë',
      tax_number: '4010203040',
      header_text: 'Winter menu',
      business_phone: '021 555 0142',
      is_default: true,
    },
  ])
  // Still signed in as the branch manager, who can open the company's design but not change it.
  const companys = await openReceipt(ofCompany)
  expect([one.mayChange, companys.mayChange]).toEqual([true, false])
  await expect(companys.save({ header_text: 'Mine' })).rejects.toThrow('you may not change')
})

/**
 * An id without a slip of its own, so it shows what a branch falls back to.
 */
const ANOTHER_BRANCH = crypto.randomUUID()

/**
 * Returns the save of a slip as it was read at this moment. `seen` is left empty; what was read
 * goes to saveSlipDesign as `stored`.
 */
async function openSlip(owner: typeof ofBranch | typeof ofCompany) {
  const { design, stored } = await readSlipDesign(owner, 'kitchen', userId)
  return (blocks: TemplateBlock[]) => {
    const values = { ...design, blocks }
    return saveSlipDesign(
      owner,
      'kitchen',
      stored,
    )({ id: design.id, isNew: false, values, changes: { blocks }, seen: {} })
  }
}

// Blocks are saved as one whole: the late save is refused and not merged, unlike changes to
// different fields of a receipt.
it('changes the kitchen slip of one branch alone, and never mixes the blocks of two people', async () => {
  const text = (text: string): TemplateBlock[] => [{ id: '1', type: 'text', text }]
  await signIn('branch_manager')
  await (await openSlip(ofBranch))(text('Branch 7'))
  const [one, late] = [await openSlip(ofBranch), await openSlip(ofBranch)]
  await one(text('Branch 7, again'))
  await expect(late(text('Late'))).rejects.toThrow('Somebody else has changed this')

  const printed = async (branchId: string) => (await loadTemplate(tenant.id, branchId, 'kitchen')).blocks
  expect(await printed(tenant.branchId)).toEqual(text('Branch 7, again'))
  // No company slip exists yet, so the built-in default is printed. Once the admin has saved one,
  // the same branch prints that, and the branch with its own slip keeps it.
  expect(await printed(ANOTHER_BRANCH)).toEqual(DEFAULT_TEMPLATES.kitchen)
  await expect((await openSlip(ofCompany))(text('For all'))).rejects.toThrow()

  await signIn('customer_admin')
  await (await openSlip(ofCompany))(text('For all'))
  expect(await printed(tenant.branchId)).toEqual(text('Branch 7, again'))
  expect(await printed(ANOTHER_BRANCH)).toEqual(text('For all'))
})

it('takes no design that keeps from the kitchen what to cook', () => {
  const isTaken = (type: SlipType, blocks: readonly TemplateBlock[]) =>
    slipSchemaOf(type).safeParse({ blocks, paper_width: 32 }).success
  // The kitchen's default without its items block. The same blocks are tried as a bar slip, which
  // must refuse them too.
  const withoutItems = DEFAULT_TEMPLATES.kitchen.filter(({ type }) => type !== 'items')
  expect(isTaken('kitchen', DEFAULT_TEMPLATES.kitchen)).toBe(true)
  expect(isTaken('kitchen', withoutItems)).toBe(false)
  expect(isTaken('bar', withoutItems)).toBe(false)
  // The cash-up's own default has to pass, so that the rule for the kitchen and bar doesn't shut
  // it out.
  expect(isTaken('cashup', DEFAULT_TEMPLATES.cashup)).toBe(true)
})
