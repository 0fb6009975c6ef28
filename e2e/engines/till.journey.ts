/*
 * Sells the same bread twice at one till, with the line up and then down, and checks in the
 * database that each sale arrives exactly once. `openTill` pairs the device and starts a shift;
 * `signIn` is needed again before the second sale and also catches what is printed. `site.line`
 * breaks the connection on the server's side, so the browser itself is not told that it is
 * offline.
 */
import { SHOP } from '../support/cashier'
import type { Screen } from './screen'
import { expect, test } from './test'

async function openTill(device: Screen, site: string, username: string) {
  await device.open(`${site}/terminal-login`)
  await device.press('Sign In')
  await device.fill('Email', SHOP.manager)
  await device.fill('Password', `${SHOP.password}\n`)
  await device.fill('Terminal Username', username)
  await device.fill('Terminal Password', `${SHOP.password}\n`)
  await signIn(device)
  await device.press(/^Start Shift/)
}

/**
 * May run twice on the same page: `??=` keeps the list of earlier prints instead of emptying it.
 */
async function signIn(device: Screen) {
  // The dialog would wait for somebody. What is printed is told to the journey.
  await device.driver.run(`
    globalThis.printed ??= []
    const frames = new MutationObserver(() => {
      for (const frame of document.querySelectorAll('iframe')) {
        if (frame.contentWindow) frame.contentWindow.print = () => printed.push(frame.contentDocument.body.innerText)
      }
    })
    frames.observe(document.body, { childList: true })`)
  await device.fill('Waiter code', `${SHOP.code}\n`)
}

async function sellBread(device: Screen) {
  // A driver types faster than anybody, and on a busy machine the search then misses letters.
  await expect(async () => {
    await device.fill(/^Search/, 'Brown bread')
    expect(await device.driver.run('return document.activeElement.value')).toBe('Brown bread')
  }).toPass()
  await device.press(/^Brown bread/)
  await device.press(/^Cash/)
  await device.sees('Split Tender')
  await device.press(/^Cash/)
  await device.press('Exact')
  await device.press('Complete Sale')
}

test('a till sells and prints, goes on without a line, and each sale arrives once', async ({
  device,
  site,
}) => {
  // The limit of one hour keeps older sales of this terminal, such as seeded ones, out of the
  // comparison.
  const sales = async () =>
    (
      await site.context.db.query(
        `select total_amount::float as total, order_status as status from sales s join terminals t on t.id = s.terminal_id
         where t.username = 'pta-t1' and s.created_at > now() - interval '1 hour'`,
      )
    ).rows
  await openTill(device, site.url, 'pta-t1')
  await sellBread(device)
  const bread = { total: 17.99, status: 'completed' }
  await expect.poll(sales).toEqual([bread])
  await expect.poll(() => device.driver.run('return printed.join()')).toContain('Brown bread')

  site.line.isDown = true
  await signIn(device)
  await sellBread(device)
  // The emptied order shows that the till has finished the sale by itself. Only then does the
  // count below mean something: the database still has just the first.
  await device.sees('No items in order')
  expect(await sales()).toHaveLength(1)
  site.line.isDown = false
  // The till has 90 seconds to send the sale on its own. A sale sent twice would give three rows
  // and fail the comparison.
  await expect.poll(sales, { timeout: 90_000 }).toEqual([bread, bread])
})
