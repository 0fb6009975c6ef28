/*
 * Reads, checks and stores the receipt template of a company or of one of its branches, and makes
 * up a sale to preview it with. An owner with a `branchId` gets its own rows and the company's,
 * one without it only the company's. `readReceiptDesign` turns these into the form's starting
 * values, with the company's template as a draft where a branch has none. `receiptSchema` limits
 * what the form may hold, and `saveReceiptDesign` reads the templates again before it decides
 * between adding a row and updating one.
 */
import { backendClient } from '@/core/backendClient'
import { CHANGED_UNDER_FORM, RowChangedError, readRow, saveRow } from '@/core/writes'
import { type Rights, readRights } from '@/frame/permissions/rightsWatch'
import type { ReceiptData, ReceiptItem } from '@/sale/receiptData'
import { newId } from '@/shared/ids'
import { roundCents } from '@/shared/money'
import { z } from '@/shared/zod'
import { isSame, toStored } from '@/ui/record/formValues'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { businessOnReceipt, type Seller } from '../receiptBusiness'
import { chooseReceiptTemplate, type ReceiptTemplate } from '../receiptTemplate'
import { type DesignOwner, mayDesign } from './designOwner'

const text = (most: number) => z.string().check(z.maxLength(most, `At most ${most} characters`))

/**
 * The limits themselves are allowed: a VAT rate of 0 or 100 passes, 100.5 doesn't, and null is
 * accepted too. The e-mail address may be left empty, but what is typed must be a valid one.
 */
export const receiptSchema = z.object({
  business_name: text(200).check(z.minLength(1, 'Business name is required')),
  business_address: text(500),
  business_phone: text(50),
  business_email: z.union([z.literal(''), z.email('Enter an e-mail address')]),
  tax_number: text(50),
  registration_number: text(50),
  vat_rate: z.nullable(z.number().check(z.gte(0, 'At least 0'), z.lte(100, 'At most 100'))),
  header_text: text(500),
  footer_text: text(500),
  show_logo: z.boolean(),
  logo_url: z.string(),
  paper_width: z.nullable(z.number()),
  font_size: z.nullable(z.number()),
  show_barcode: z.boolean(),
  show_qr_code: z.boolean(),
  show_loyalty_qr: z.boolean(),
  is_default: z.boolean(),
})

type Values = z.output<typeof receiptSchema>
type Design = Partial<ReceiptTemplate>

export interface FoundDesign {
  design: Design
  /** Without it nothing is stored before somebody changes it: the branch goes on printing the company's. */
  isStored: boolean
  /** The shop that the preview shows. */
  shop: Pick<Seller, 'branch' | 'company' | 'tenantId' | 'branchId' | 'hasLoyalty'>
  mayChange: boolean
}

const templatesOf = async ({ tenantId, branchId }: DesignOwner) => {
  const query = backendClient.from('receipt_templates').select().eq('customer_id', tenantId)
  const ofOwner = branchId
    ? query.or(`branch_id.eq.${branchId},branch_id.is.null`)
    : query.is('branch_id', null)
  return (await ofOwner.throwOnError()).data
}

/** The one that tills print, where there are several. */
const ownOf = (templates: readonly ReceiptTemplate[], { branchId }: DesignOwner) =>
  chooseReceiptTemplate(
    templates.filter(({ branch_id }) => branch_id === branchId),
    branchId,
  )

export async function readReceiptDesign(
  owner: DesignOwner,
  shopId: string,
  userId: string,
): Promise<FoundDesign> {
  const { tenantId } = owner
  const [templates, branch, company, loyalty, rights] = await Promise.all([
    templatesOf(owner),
    readRow('branches', shopId),
    readRow('customers', tenantId),
    backendClient
      .from('loyalty_settings')
      .select('is_enabled')
      .eq('customer_id', tenantId)
      .maybeSingle()
      .throwOnError(),
    readRights(userId) as Promise<Rights | null>,
  ])
  // A company without a row of loyalty settings counts as having no loyalty: `maybeSingle` gives
  // null for it instead of an error.
  const hasLoyalty = loyalty.data?.is_enabled === true
  const shop = { branch, company, tenantId, branchId: shopId, hasLoyalty }
  const own = ownOf(templates, owner)
  const design = own ?? newDesign(chooseReceiptTemplate(templates, owner.branchId), owner, shop)
  return { design: shown(design), isStored: own !== null, shop, mayChange: mayDesign(rights, owner) }
}

/** The form's switches know no third state. */
const shown = <Row extends Design>(design: Row): Row => ({
  ...design,
  show_loyalty_qr: design.show_loyalty_qr ?? true,
})

/** A branch's first design is what it has printed until then. */
function newDesign(
  printed: ReceiptTemplate | null,
  { branchId }: DesignOwner,
  { branch, company }: FoundDesign['shop'],
): Design {
  if (printed) {
    // The copy keeps the company's look but gets its own id and branch, so that it can be stored
    // beside the row it came from.
    return { ...printed, id: newId(), branch_id: branchId }
  }
  // A company's design never starts with a branch's name, though `shop` may carry a branch:
  // `branchId` is null then, and the name comes from the company.
  return {
    id: newId(),
    branch_id: branchId,
    business_name: (branchId && branch?.name) || company?.name || 'My Business',
    vat_rate: 15,
    header_text: 'Thank you for your purchase!',
    footer_text: 'Please keep this receipt for your records.',
    paper_width: 80,
    font_size: 12,
    show_logo: false,
    show_barcode: true,
    show_qr_code: false,
    is_default: true,
  }
}

/**
 * Saves the fields that were changed, so that two people who design one receipt keep what each has done. That holds for
 * a branch's first design too, which somebody else may have saved a moment ago.
 */
export const saveReceiptDesign =
  (owner: DesignOwner, shopName: string | null | undefined) =>
  async ({ id, values, changes, seen }: RecordChange<Values>): Promise<ReceiptTemplate> => {
    // Asked again at saving, not taken from what the form has read: if somebody stored a first
    // design meanwhile, it is found here and updated under its own id, and the form's new `id`
    // goes unused.
    const own = ownOf(await templatesOf(owner), owner)
    if (!own) {
      const { tenantId: customer_id, branchId: branch_id } = owner
      const template_name = branch_id ? `${shopName || 'Branch'} Template` : 'Default Template'
      // A new row takes all values of the form, not just the changed ones; else the fields of the
      // draft that nobody touched would be missing from it.
      const fixed = { customer_id, branch_id, template_name }
      const stored = Object.fromEntries(
        Object.entries(values).map(([name, value]) => [name, toStored(value)]),
      )
      // The first one of its place is printed there, whatever the switch says.
      const changes = { ...stored, is_default: true }
      return shown(await saveRow('receipt_templates', fixed)({ id, isNew: true, changes, seen }))
    }
    // The last word counts for a switch.
    const texts = Object.entries(seen).filter(([, value]) => typeof value !== 'boolean')
    // True when the stored value is neither what the form started from nor what it wants to write.
    // Seen "A", stored "B" and typed "C" is a conflict; had the other person stored "C" too, it
    // would be none.
    const isTaken = ([name, before]: [string, unknown]) => {
      const now = own[name as keyof Values]
      return !isSame(now, before) && !isSame(now, changes[name as keyof Values])
    }
    if (texts.some(isTaken)) throw new RowChangedError(CHANGED_UNDER_FORM)
    return shown(
      await saveRow('receipt_templates')({
        id: own.id,
        isNew: false,
        changes,
        seen: Object.fromEntries(texts),
      }),
    )
  }

const SAMPLE_ITEMS: ReceiptItem[] = [
  { name: 'Decadent Brownie', quantity: 2, unitPrice: 14, subtotal: 28, barcode: '6001007162474' },
  { name: 'Caramel Doughnut', quantity: 1, unitPrice: 14, subtotal: 14 },
  { name: 'Flat White', variant: 'Large', quantity: 3, unitPrice: 25, subtotal: 75 },
]
const TENDERED_ABOVE = 50

/** A sale in this shop, as its tills would print it by the design. */
export function sampleReceipt(design: Design, shop: FoundDesign['shop'], date = new Date()): ReceiptData {
  const business = businessOnReceipt({ ...shop, template: design as ReceiptTemplate })
  const total = SAMPLE_ITEMS.reduce((sum, { subtotal }) => sum + subtotal, 0)
  // Prices include VAT. The items come to 117, so at 15 % the part before VAT is 117 / 1.15 =
  // 101.74 and the VAT is the rest, 15.26. Taken as a difference, it always adds up to the total
  // with the subtotal.
  const subtotal = roundCents(total / (1 + business.vatRate / 100))
  return {
    ...business,
    receiptNumber: 'PREVIEW-001',
    orderNumber: 'PREV-20260414-0001',
    date,
    items: SAMPLE_ITEMS,
    subtotal,
    vatAmount: roundCents(total - subtotal),
    total,
    paymentMethod: 'cash',
    cashTendered: total + TENDERED_ABOVE,
    changeGiven: TENDERED_ABOVE,
    // Nobody has paid.
    isDrawerOpen: true,
  }
}
