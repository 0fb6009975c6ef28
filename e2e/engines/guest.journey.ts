/*
 * Registers a guest in a loyalty programme from the join page to the stored patron, on a tenant
 * made for this test. The code is read from the backend's messages, as the guest would read it on
 * his phone.
 */
import { messagesTo, newTenant } from '../../backend/testing'
import { expect, test } from './test'

test('a guest joins by the code that is texted to him', async ({ device, site }) => {
  const shop = await newTenant(site)
  const { query } = site.context.db
  await query('insert into loyalty_settings (customer_id) values ($1)', [shop.id])
  await device.open(`${site.url}/join/${shop.id}/${shop.branchId}`)
  await device.press('Continue securely in browser')
  await device.fill('Mobile number', '082 123 4567')
  await device.press('Send code')
  await device.sees('6-digit code')
  // The number typed as 082 123 4567 is looked up in its international form, with +27 in place of
  // the leading 0.
  const [sms] = await messagesTo(site, '+27821234567')
  await device.fill('6-digit code', /\d{6}/.exec(sms!.body)![0])
  await device.press('Verify')
  await device.fill('Full name', 'Thandi Mokoena')
  await device.press(/I accept/)
  await device.press('Complete registration')
  await device.sees(/Thandi.*your membership/)
  const { rows } = await query('select name from patrons where customer_id = $1', [shop.id])
  expect(rows).toEqual([{ name: 'Thandi Mokoena' }])
})
