import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { expect } from '@playwright/test'
import type { Driver } from './drivers'

/** Finds what people and screen readers find, in any browser. */
const FINDER = readFileSync(
  fileURLToPath(
    new URL('../../node_modules/@testing-library/dom/dist/@testing-library/dom.umd.min.js', import.meta.url),
  ),
  'utf8',
)

/** The text may stand in a longer one, in small letters or large. */
const asPattern = (text: string | RegExp) =>
  text instanceof RegExp ? text.source : text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/** Marks the first that is in sight and can be used, for the browser's own click. */
const FIND = `
  const [kind, name] = arguments
  const { TestingLibraryDom: finder } = globalThis
  if (!finder) return 'no finder'
  const pattern = new RegExp(name, 'i')
  const ways = kind === 'field'
    ? ['queryAllByLabelText', 'queryAllByPlaceholderText'].map((way) => () =>
        finder[way](document.body, pattern).filter((element) => element.matches('input, textarea, select')))
    : ['button', 'link', 'radio', 'checkbox', 'tab', 'option', 'menuitem'].map((role) => () =>
        finder.queryAllByRole(document.body, role, { name: pattern }))
  const isUsable = (element) =>
    !element.closest('[disabled], [aria-disabled=true], [inert]') && element.getBoundingClientRect().width > 0
  document.querySelector('[data-wanted]')?.removeAttribute('data-wanted')
  for (const way of ways) {
    const element = way().find(isUsable)
    if (!element) continue
    element.setAttribute('data-wanted', '')
    element.scrollIntoView({ block: 'nearest' })
    return 'found'
  }
  return 'missing'
`

/** What a person does at a screen and sees there. Everything waits until it is possible. */
export class Screen {
  constructor(readonly driver: Driver) {}

  open(address: string): Promise<void> {
    return this.driver.open(address)
  }

  /** A button, a link, a box or a line of a list, by its name. */
  async press(name: string | RegExp): Promise<void> {
    await this.click('control', name)
  }

  /** A field by its label, or by what stands in it while it is empty. What stood there goes. */
  async fill(label: string | RegExp, text: string): Promise<void> {
    await this.click('field', label)
    await this.driver.run(`document.querySelector('[data-wanted]')?.select?.()`)
    await this.driver.type(text)
  }

  /** Into whatever has the focus. */
  type(text: string): Promise<void> {
    return this.driver.type(text)
  }

  async sees(text: string | RegExp): Promise<void> {
    await expect
      .poll(() => this.text(), { message: `sees ${text}` })
      .toMatch(new RegExp(asPattern(text), 'i'))
  }

  private async text(): Promise<string> {
    return String(await this.driver.run(`return document.body?.innerText ?? ''`)).replaceAll(/\s+/g, ' ')
  }

  /** Tried again until it works: a page may draw something anew between the look and the press. */
  private async click(kind: 'control' | 'field', name: string | RegExp): Promise<void> {
    await expect(async () => {
      let answer = await this.driver.run(FIND, kind, asPattern(name))
      if (answer === 'no finder') {
        await this.driver.run(FINDER)
        answer = await this.driver.run(FIND, kind, asPattern(name))
      }
      expect(answer, `${kind} "${name}"`).toBe('found')
      await this.driver.click('[data-wanted]')
    }).toPass({ intervals: [100], timeout: 30_000 })
  }
}
