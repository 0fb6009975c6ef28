import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { clientFor, newPerson, newTenant, startTestBackend, type Tenant } from '../../../../backend/testing'
import { type BrandingValues, readBrandingAndTheme, saveBrandingAndTheme, shownBranding } from './branding'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const sql = async (text: string) => (await backend.context.db.query(text, [tenant.id])).rows
afterAll(() => backend.close())

let tenant: Tenant
beforeEach(async () => {
  tenant = await newTenant(backend)
})

const themes = () => sql('select * from tenant_themes where tenant_id = $1')

/** The page as somebody has it open. What he changes is sent as the form sends it. */
async function open(person = tenant.people.customer_admin) {
  core.backendClient = await clientFor(backend, person)
  const branding = (await readBrandingAndTheme(tenant.id, person.id))!
  const shown = shownBranding(branding)
  return {
    mayChange: branding.mayChange,
    shown,
    save(changes: Partial<BrandingValues>, files = new Map<string, File>()) {
      const fields = Object.keys(changes) as (keyof BrandingValues)[]
      const seen = Object.fromEntries(fields.map((field) => [field, shown[field]]))
      const values = { ...shown, ...changes }
      return saveBrandingAndTheme(branding, files)({ id: tenant.id, isNew: false, values, changes, seen })
    },
  }
}

it('makes one theme of the first colours, and leaves a company without colours to the defaults', async () => {
  const first = await open()
  await first.save({ business_display_name: 'Karoo Grill' })
  expect(await themes()).toEqual([])
  await first.save({ primary_hsl: '25 95% 53%' })
  // As after a lost answer.
  await first.save({ primary_hsl: '25 95% 53%' })
  await (await open()).save({ card_hsl: '30 40% 96%' })
  const shown = { primary_hsl: '25 95% 53%', card_hsl: '30 40% 96%', border_hsl: '214 32% 88%' }
  expect(await themes()).toMatchObject([{ ...shown, is_active: true, font_body: null }])
  expect((await open()).shown).toMatchObject({ ...shown, business_display_name: 'Karoo Grill' })
})

it('replaces what could not be shown as it is stored', async () => {
  await sql('update customers set business_display_name = null where id = $1')
  await sql("insert into tenant_themes (tenant_id, primary_hsl, card_hsl) values ($1, 'blue', '0 0 90')")
  const page = await open()
  expect(page.shown).toMatchObject({ primary_hsl: '217 91% 60%', card_hsl: '0 0% 90%', radius: '0.75rem' })
  expect(page.shown.business_display_name).not.toBe('')
  await page.save({
    primary_hsl: '0 72% 51%',
    card_hsl: '0 0% 95%',
    radius: '0rem',
    business_display_name: 'Zoë',
  })
  expect((await open()).shown).toMatchObject({
    primary_hsl: '0 72% 51%',
    radius: '0rem',
    business_display_name: 'Zoë',
  })
})

it('keeps what two people have changed, and tells the second of the same colour', async () => {
  await (await open()).save({ primary_hsl: '0 72% 51%' })
  const [one, other] = [await open(), await open()]
  await one.save({ primary_hsl: '142 76% 36%' })
  await other.save({ card_hsl: '0 0% 96%' })
  await expect(other.save({ primary_hsl: '270 76% 55%' })).rejects.toThrow('Somebody else has changed this')
  expect(await themes()).toMatchObject([{ primary_hsl: '142 76% 36%', card_hsl: '0 0% 96%' }])
})

it('stores a new logo under an address of its own, and shows a franchisee all of it without letting him change it', async () => {
  const logo = new File(['<svg xmlns="http://www.w3.org/2000/svg"/>'], 'our.logo.svg', {
    type: 'image/svg+xml',
  })
  const admin = await open()
  const { logo_url } = await admin.save({ logo_url: 'blob:1' }, new Map([['blob:1', logo]]))
  expect(logo_url).toMatch(new RegExp(`customer-logos/${tenant.id}/logo-\\d+\\.svg$`))
  const franchisee = await open(
    await newPerson(backend, 'franchisee_admin', { tenantId: tenant.id, branchId: tenant.branchId }),
  )
  expect(franchisee).toMatchObject({ mayChange: false, shown: { logo_url } })
  await expect(franchisee.save({ logo_url: '' })).rejects.toThrow('you may not change this record')
  await expect(franchisee.save({ primary_hsl: '0 0% 0%' })).rejects.toThrow()
  await (await open()).save({ logo_url: null as never })
  expect(await sql('select logo_url from customers where id = $1')).toEqual([{ logo_url: null }])
})
