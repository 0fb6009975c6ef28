/*
 * Drives a manager's phone and an open till side by side against one backend, to show that what
 * the phone does to products and their pictures reaches the till without a reload. `phoneAndTill`
 * gives each device a browser context of its own, so that sign-in, storage and network state stay
 * apart. The first test imports a menu from a picture; the second takes photos, loses the network
 * in between and removes a picture again.
 */
import { type Browser, expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, RESTAURANT } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

// Triples the time limit of each test, as every one opens two devices and handles large pictures.
test.slow()

/** The phone of the branch's manager, at a tab of the products page, and a till of the branch that is open already. */
async function phoneAndTill(browser: Browser, view: string, terminal: string) {
  const till = await (await browser.newContext({ viewport: { width: 1280, height: 800 } })).newPage()
  // The till is opened first, so that it has loaded its products before the phone changes any of
  // them.
  await openTill(till, backend.url, terminal, RESTAURANT)
  const phone = await (
    await browser.newContext({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })
  ).newPage()
  await phone.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await phone.goto(`${backend.url}/auth`)
  await phone.getByLabel('Email').fill(RESTAURANT.manager)
  await phone.getByLabel('Password').fill(DEMO_PASSWORD)
  await phone.keyboard.press('Enter')
  await phone.waitForURL(/dashboard/)
  await phone.getByRole('button', { name: 'Reject All', exact: true }).click()
  await phone.goto(`${backend.url}/dashboard?tab=products&view=${view}`)
  return { phone, till }
}

/** As large as a phone's camera makes it. */
async function photo(page: Page) {
  // The picture is drawn in the page, because the canvas is there and not in Node. It comes back
  // as a data URL, of which the part after the comma is the base64 content.
  const address = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 })
    canvas.getContext('2d')!.fillRect(0, 0, 2000, 3000)
    return canvas.toDataURL('image/jpeg')
  })
  return { name: 'photo.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(address.split(',')[1]!, 'base64') }
}

const tiles = (till: Page) => till.getByRole('region', { name: 'Products' })

test('a restaurant photographs its menu, and an open till sells the dishes', async ({ browser }) => {
  const { phone, till } = await phoneAndTill(browser, 'menu-import', 'cpt-t1')
  // Without a model the only one that is known.
  await phone.getByLabel('Menu', { exact: true }).setInputFiles('backend/seed/pictures/menu.jpg')
  await phone.getByLabel('Price of Smash burger').fill('120')
  await phone.getByRole('button', { name: 'Import 8 Products' }).tap()
  await expect(phone.getByRole('heading', { name: 'Import Complete' })).toBeVisible()
  await till.getByPlaceholder(/^Search/).fill('Smash')
  await expect(tiles(till).getByRole('button', { name: /Smash burger.*R120.00/ })).toBeVisible()
})

test('products are photographed one after the other, also where the line breaks', async ({ browser }) => {
  const { phone, till } = await phoneAndTill(browser, 'photos', 'cpt-t2')
  await till.getByPlaceholder(/^Search/).fill('Regina pizza')
  await phone.getByRole('searchbox').fill('pizza')
  const file = await photo(phone)
  // `meanwhile` runs after the file chooser has opened and before a file is chosen, which is the
  // moment when a real phone shows its camera.
  async function take(name: string, meanwhile = async () => {}) {
    const camera = phone.waitForEvent('filechooser')
    await phone.getByRole('button', { name: `Take a photo of ${name}` }).tap()
    const chooser = await camera
    await meanwhile()
    await chooser.setFiles(file)
  }
  await take('Regina pizza')
  // The network goes while the camera is open, so the upload of this photo fails but its file is
  // already taken.
  await take('Boerewors pizza', () => phone.context().setOffline(true))
  await expect(phone.getByText('Photo not saved')).toBeAttached()
  await phone.context().setOffline(false)
  // Two, though nobody took the second photo again: the one that failed is saved once the network
  // is back.
  await expect(phone.getByText('Has image')).toHaveCount(2)

  // A locator looks anew each time it is used, so this one serves both for the picture's arrival
  // and for its disappearance further down.
  const picture = tiles(till)
    .getByRole('button', { name: /Regina pizza/ })
    .locator('img')
  await expect(picture).toBeVisible()
  const stored = await picture.evaluate(async (image: HTMLImageElement) => {
    // The natural width is known only once the image has loaded, which `decode` waits for.
    await image.decode()
    return { width: image.naturalWidth, address: image.src }
  })
  // The photo was 4000 wide, so it has been made smaller on its way to the till.
  expect(stored.width).toBe(1200)

  await phone.getByRole('button', { name: /^Regina pizza/ }).tap()
  await phone.getByRole('button', { name: 'Remove Image' }).tap()
  await expect(picture).toHaveCount(0)
  // This fetch runs in Node, so the browser's cache cannot answer it. It is repeated until the
  // stored file itself is gone, and not merely the product's link to it.
  await expect.poll(async () => (await fetch(stored.address)).ok).toBe(false)
})
