import type { Locator, Page } from '@playwright/test'

/*
 * What the browser itself needs for a change on the screen, on this machine and now: the same change on a page that has
 * as many elements as the till, and neither styles nor scripts of ours. One machine is three times as fast as another,
 * and as itself an hour later. How many times its floor a till takes stays the same.
 */

const ADDRESS = 'http://bare.test/'
/** For so long a quick finger rests on the screen, and then the page has come to rest. */
const FINGER_MS = 60
const QUIET_MS = 100

/** Few elements of a till hold more than one text. */
const BLOCK = '<div><p><span>R 12.99</span></p></div>'
const ELEMENTS_OF_BLOCK = 3

/** A change that covers the third of the window, as it does on a till. A grid of small blocks stands for the rest. */
const pageWith = (blocks: (elements: number) => string, all: number, { removed, added }: Change) => `
  <!doctype html>
  <style>
    body > div { position: fixed; inset: 0 0 0 66vw; overflow: hidden; contain: strict }
    main { width: 64vw; height: 95vh; overflow: hidden; display: grid; grid-template-columns: repeat(15, 1fr) }
  </style>
  <main>${blocks(all - removed)}</main>
  <div></div>
  <template>${blocks(removed)}</template>
  <template>${blocks(added)}</template>
  <script>
    const [before, after] = document.querySelectorAll('template')
    const show = ({ content }) => document.querySelector('body > div').replaceChildren(content.cloneNode(true))
    const times = []
    addEventListener('pointerdown', ({ timeStamp }) => {
      show(after)
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => {
          times.push(performance.now() - timeStamp)
          port1.close()
        }
        port2.postMessage(0)
      })
    })
  </script>`

interface Change {
  /** Elements that go, and elements that come in their place. */
  removed: number
  added: number
}

export interface Floor {
  /** Beside each time that is taken on the till, so that both meet the machine in the same mood. */
  take(): Promise<void>
  /** In order, the shortest first. */
  times(): Promise<number[]>
}

/** Half of the times were shorter. Steadier than the worst ones, which other programs on the machine make. */
export const middle = (sorted: readonly number[]): number => sorted[Math.floor(sorted.length / 2)]!

export const countElements = (within: Locator): Promise<number> =>
  within.evaluate((element) => element.querySelectorAll('*').length)

export async function openFloor(till: Page, slowdown: number, change: Change): Promise<Floor> {
  const blocks = (elements: number) => BLOCK.repeat(Math.max(1, Math.round(elements / ELEMENTS_OF_BLOCK)))
  const body = pageWith(blocks, await countElements(till.locator('html')), change)
  // In a window of its own: a browser draws what lies behind another page once a second.
  const window = await till.context().browser()!.newContext({ viewport: till.viewportSize(), hasTouch: true })
  const page = await window.newPage()
  await page.route(ADDRESS, (route) => route.fulfill({ contentType: 'text/html', body }))
  await page.goto(ADDRESS)
  const client = await window.newCDPSession(page)
  await client.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  return {
    async take() {
      await page.evaluate('show(before)')
      await page.waitForTimeout(QUIET_MS)
      await client.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: 9, y: 9 }] })
      await page.waitForTimeout(FINGER_MS)
      await client.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
      await page.waitForTimeout(QUIET_MS)
    },
    times: () => page.evaluate('times.sort((one, other) => one - other)'),
  }
}
