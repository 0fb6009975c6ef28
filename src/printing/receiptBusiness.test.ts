/*
 * Checks which VAT number and rate a receipt carries and when it links to the loyalty programme.
 * The table sets a branch's registration against its company's, with and without a number in the
 * receipt's design. The second test varies one condition of the link at a time.
 */
import { expect, it } from 'vitest'
import { businessOnReceipt, type Seller, sellerVatPercent } from './receiptBusiness'

const REGISTERED = { is_vat_registered: true, vat_number: '4000000019' }
const PLACE = { tenantId: 't', branchId: 'b', hasLoyalty: true }
const DESIGN = { tax_number: '4222222222' } as Seller['template']

// The last two columns are the number expected without a design and with one.
it.each<[string, Pick<Seller, 'branch' | 'company'>, string | undefined, string | undefined]>([
  [
    'as its company, which is',
    { branch: { is_vat_registered: null }, company: REGISTERED },
    '4000000019',
    '4222222222',
  ],
  [
    'as its company, which no longer is',
    { branch: { is_vat_registered: null }, company: { ...REGISTERED, is_vat_registered: false } },
    undefined,
    undefined,
  ],
  [
    'not, unlike its company',
    { branch: { is_vat_registered: false }, company: REGISTERED },
    undefined,
    undefined,
  ],
  [
    'by itself',
    { branch: { is_vat_registered: true, vat_number: '4111111111' }, company: { is_vat_registered: false } },
    '4111111111',
    '4222222222',
  ],
  [
    'as far as an earlier release remembers',
    { branch: {}, company: { vat_number: '4000000019' } },
    '4000000019',
    '4222222222',
  ],
])('names the VAT number of a branch that is registered: %s', (_case, seller, own, designed) => {
  const numberOn = (template: Seller['template']) =>
    businessOnReceipt({ ...seller, ...PLACE, template }).taxNumber
  expect(numberOn(null)).toBe(own)
  // Without a rate in the design, a registered seller gets the standard 15, any other 0.
  expect(sellerVatPercent({ ...seller, template: null })).toBe(own ? 15 : 0)
  // The design's number wins over branch and company, but it too is dropped for a seller that
  // isn't registered.
  expect(numberOn(DESIGN)).toBe(designed)
})

// Guests would scan it and read that they can't join.
it('leads guests to the loyalty programme only where there is one, unless its design leaves that out', () => {
  // `seller` is spread last so that each case can override the defaults.
  const codeOn = (seller: Partial<Seller>) =>
    businessOnReceipt({ branch: null, company: null, template: null, ...PLACE, ...seller }).loyaltyJoinUrl
  expect(codeOn({})).toBe(`${location.origin}/join/t/b`)
  // Without a branch, the path ends after the tenant, with no trailing slash.
  expect(codeOn({ branchId: null })).toBe(`${location.origin}/join/t`)
  expect(codeOn({ hasLoyalty: false })).toBeUndefined()
  expect(codeOn({ template: { show_loyalty_qr: false } as Seller['template'] })).toBeUndefined()
})
