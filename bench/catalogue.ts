/*
 * Measures a large catalogue on its way to a till. A fresh tenant is filled with products by SQL,
 * a browser page plays the trusted till, and the bundled `device` functions run inside that page
 * and return their own timings. The download must come first, because the opening that is timed
 * after the reload reads what it stored.
 */
import { chromium } from '@playwright/test'
import { type Backend, newTenant, startTestBackend, type Tenant, trustDevice } from '../backend/testing'
import { bundleForPage } from '../e2e/support/bundle'
import { findBrowser } from '../scripts/browser'
import type * as Device from './catalogueDevice'
import type { Figure } from './run'

/**
 * Exists only inside the page, where the bundle defines it under this name. The import above
 * brings in types alone, so the callbacks given to `page.evaluate` are checked here but run there.
 */
declare const device: typeof Device

const PRODUCTS = 10_000

/** A third of the products have two questions to ask, a fifth comes in three sizes. */
export async function fillShelves({ context }: Backend, { id, branchId }: Tenant): Promise<void> {
  const { db } = context
  // One statement fills three tables, since Postgres carries out `listed` although nothing selects
  // from it. SKUs that end in 0 or 5 are two in ten, so 2,000 products get three sizes each: 6,000
  // variants.
  await db.query(
    `with made as (
       insert into products (customer_id, name, sku, barcode, category, retail_incl, base_price, image_url)
       select $1, 'Product ' || md5(n::text), 'SKU' || n, 6001000000000 + n, 'Aisle ' || n % 25, 11.5, 10,
         '/images/' || n || '.jpg'
       from generate_series(1, $3::int) n returning id, sku)
     , listed as (insert into branch_products (branch_id, product_id) select $2, id from made)
     insert into product_variants (product_id, variant_name, sku)
     select id, size, sku || size from made, unnest(array['S', 'M', 'L']) size where right(sku, 1) in ('0', '5')`,
    [id, branchId, PRODUCTS],
  )
  // Runs second because it numbers the products that are already there. Every third product gets
  // the two questions whose last digit matches its own: number 33 gets Question 3 and Question 13,
  // number 30 gets Question 10 and Question 20.
  await db.query(
    `with made as (
       insert into modifier_groups (tenant_id, name) select $1, 'Question ' || n from generate_series(1, 20) n
       returning id, name)
     , items as (
       insert into modifier_items (group_id, name) select id, 'Answer ' || n from made, generate_series(1, 6) n)
     insert into product_modifier_groups (product_id, modifier_group_id)
     select p.id, made.id from made, (select id, row_number() over () as n from products where customer_id = $1) p
     where p.n % 3 = 0 and right(made.name, 1)::int = p.n % 10`,
    [id],
  )
}

/** A catalogue of 10,000 products: from the backend to a till, and from the till's own store to its screen. */
export async function measureCatalogue(): Promise<Figure[]> {
  const backend = await startTestBackend()
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const tenant = await newTenant(backend)
    await fillShelves(backend, tenant)
    const terminal = await trustDevice(backend, tenant)
    const page = await browser.newPage()
    const content = await bundleForPage('../bench/catalogueDevice.ts', 'device', {
      VITE_BACKEND_URL: backend.url,
      VITE_BACKEND_ANON_KEY: backend.anonKey,
    })
    // Answers with a nearly empty page at the backend's own address, so that the page shares its
    // origin and none of the application's own start-up is timed.
    await page.route('**/till', (route) => route.fulfill({ contentType: 'text/html', body: 'Till' }))
    // An init script runs again on every navigation, so `device` is still there after the reload.
    await page.addInitScript({ content })
    await page.goto(`${backend.url}/till`)
    const { terminalId: terminal_id, branchId, customerId, deviceId } = terminal
    await page.evaluate(
      ([session, trust]) => {
        // Local storage belongs to an origin, so it can be filled only once the page is open.
        localStorage.setItem('terminal_session', session!)
        localStorage.setItem('terminal_device_trust', trust!)
      },
      [
        JSON.stringify({ terminal_id, branch_id: branchId, customer_id: customerId }),
        JSON.stringify({ deviceId, branchId }),
      ],
    )
    const backendToDeviceMs = await page.evaluate(
      ([branch, customer]) => device.download(branch!, customer!),
      [branchId, customerId],
    )
    // Drops all that the page held in memory, while the browser's storage stays. The opening
    // therefore starts from stored records.
    await page.reload()
    const opened = await page.evaluate((branch) => device.open(branch), branchId)
    // A time for fewer or more products would not belong to the figure's name.
    if (opened.rows !== PRODUCTS) throw new Error(`The till opened with ${opened.rows} products`)
    return [
      { what: '10,000 products, from the backend to the device', value: backendToDeviceMs, unit: 'ms' },
      {
        what: '10,000 products, from the device to the screen',
        value: opened.readyMs,
        unit: 'ms',
        floor: opened.readMs,
        aim: 4,
      },
    ]
  } finally {
    // The browser goes first, as its page may still be talking to the backend.
    await browser.close()
    await backend.close()
  }
}
