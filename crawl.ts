/*
 * Signs in to the locally running application as the demo user named on the command line, opens
 * each tab listed in the key file, and reports the lines that say there is nothing to show.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { chromium } from '@playwright/test'

const keys = readFileSync('/tmp/keys.txt', 'utf8').trim().split('\n')
const who = process.argv[2]!
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
const page = await (await browser.newContext({ viewport: { width: 1280, height: 800 } })).newPage()
await page.goto('http://localhost:5299/auth')
await page.getByRole('button', { name: 'Reject All', exact: true }).click()
await page.getByLabel('Email').fill(`${who}@demo.tillora.test`)
await page.getByLabel('Password').fill('tillora-demo')
await page.getByRole('button', { name: 'Sign In', exact: true }).click()
await page.waitForURL(/dashboard/)
await page.waitForTimeout(3000)
await page.screenshot({ path: `/tmp/crawl-${who}.png` })
const base = page.url()
const out: string[] = []
for (const key of keys) {
  const url = new URL(base)
  url.searchParams.set('tab', key)
  await page.goto(url.href)
  // Timeouts are swallowed here and below, so one slow tab doesn't end the crawl. A tab without
  // readable content yields an empty text and is left out of the report.
  await page
    .locator('main')
    .waitFor({ timeout: 15000 })
    .catch(() => {})
  await page.waitForLoadState('networkidle', { timeout: 4000 }).catch(() => {})
  const text = await page
    .locator('main')
    .innerText()
    .catch(() => '')
  // Only the start of a line counts, in this exact case, and at most four lines are kept.
  const empty = text
    .split('\n')
    .filter((l) => /^(No |Nothing|There are no|There is no|Nobody|None )/.test(l))
    .slice(0, 4)
  if (empty.length) out.push(`${key}: ${empty.join(' | ')}`)
}
writeFileSync(`/tmp/crawl-${who}.txt`, out.join('\n'))
console.log(out.join('\n'))
await browser.close()
