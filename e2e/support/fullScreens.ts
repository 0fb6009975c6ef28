import { expect, type Page } from '@playwright/test'

/** Of tills and tablets; the last two are what 1366×768 leaves at 125 and at 150 %. */
const SIZES = [
  [1366, 768],
  [1024, 768],
  [1024, 600],
  [911, 512],
] as const

interface Full {
  /** Names of buttons that have to be in sight without scrolling: what is pressed for every customer. */
  atHand?: string[]
  sizes?: readonly (readonly [width: number, height: number])[]
}

/**
 * Looks at the page as it stands, in every size that it is used in: nothing to read or to press lies under something else or
 * outside of the screen. What a list has further down counts as there if a finger can scroll to it.
 */
export async function expectAllInSight(
  page: Page,
  screen: string,
  { atHand = [], sizes = SIZES }: Full = {},
) {
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height })
    await expect
      .configure({ soft: true, message: `${screen} at ${width}×${height}` })
      // Read again while the page still settles in its new size.
      .poll(() => page.evaluate(findHidden, atHand))
      .toEqual([])
  }
}

/** Runs in the page. What it finds is named by its text, and by what lies over it. */
async function findHidden(atHand: string[]): Promise<string[]> {
  type Point = readonly [x: number, y: number]
  const PRESSED =
    'button, a[href], input, select, textarea, [role=button], [role=tab], [role=option], [role=menuitem], [role=switch]'
  /** What stands under an open dialog, and decoration. */
  const LEFT_OUT = '[inert], [aria-hidden=true]'
  const AMOUNT = /^-?\s?R\s?[\d\s.,]+$/
  const faults = new Set<string>()
  /** Where lists stood before. A button that is at hand only once somebody has scrolled isn't. */
  const stoodAt = new Map<Element, { left: number; top: number }>()

  const textOf = (element: Element) =>
    (
      element.getAttribute('aria-label') ||
      element.textContent ||
      element.getAttribute('placeholder') ||
      element.tagName
    )
      .trim()
      .slice(0, 60)
  const upFrom = (element: Element | null): Element[] =>
    element ? [element, ...upFrom(element.parentElement)] : []
  /** Not what only screen readers get, nor what gives way on a small tile. */
  const isShown = (element: Element) =>
    !element.closest(LEFT_OUT) &&
    element.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
    !upFrom(element).some((at) => {
      const { clipPath, overflowY } = getComputedStyle(at)
      return clipPath !== 'none' || (overflowY === 'clip' && at.clientHeight === 0)
    })
  const linesOf = (text: Text) => {
    const range = document.createRange()
    range.selectNodeContents(text)
    return [...range.getClientRects()].filter(({ width, height }) => width > 1 && height > 1)
  }
  const covers = ({ left, right, top, bottom }: DOMRect, [x, y]: Point) =>
    x > left && x < right && y > top && y < bottom
  const canScroll = (element: Element) => {
    const { overflowX, overflowY } = getComputedStyle(element)
    return (
      (/auto|scroll/.test(overflowY) && element.scrollHeight > element.clientHeight) ||
      (/auto|scroll/.test(overflowX) && element.scrollWidth > element.clientWidth)
    )
  }
  /** What somebody sees at the point, or would if nothing clear lay over it. */
  function paints(element: Element, point: Point): boolean {
    if (element.matches('img, svg, svg *, canvas, video, input, textarea')) return true
    const { backgroundColor, backgroundImage } = getComputedStyle(element)
    const isClear = /^transparent$|[,/] ?0(\.0\d*)?\)$/.test(backgroundColor)
    if (!isClear || backgroundImage !== 'none') return true
    return [...element.childNodes].some(
      (node) => node instanceof Text && linesOf(node).some((line) => covers(line, point)),
    )
  }
  /** Null where the element can be seen. */
  function hiddenBy(element: Element, point: Point): string | null {
    const layers = document.elementsFromPoint(...point)
    if (!layers.some((layer) => element.contains(layer))) {
      const [x, y] = point
      const isOutside = x < 0 || y < 0 || x >= innerWidth || y >= innerHeight
      return isOutside ? 'outside of the screen' : 'cut off'
    }
    const over = layers.slice(
      0,
      layers.findIndex((layer) => element.contains(layer) || layer.contains(element)),
    )
    const cover = over.find((layer) => paints(layer, point))
    return cover ? `under "${textOf(cover)}"` : null
  }
  /** The same once a finger has scrolled there. */
  function hiddenAfterScrolling(element: Element, pointNow: () => Point): string | null {
    const hidden = hiddenBy(element, pointNow())
    if (!hidden) return null
    for (const list of upFrom(element.parentElement).filter(canScroll)) {
      if (!stoodAt.has(list)) stoodAt.set(list, { left: list.scrollLeft, top: list.scrollTop })
      const box = list.getBoundingClientRect()
      const [x, y] = pointNow()
      list.scrollBy({
        left: x - (box.left + box.right) / 2,
        top: y - (box.top + box.bottom) / 2,
        behavior: 'instant',
      })
    }
    return hiddenBy(element, pointNow())
  }
  function look(element: Element, boxNow: () => DOMRect, parts: Point[], name = textOf(element)) {
    for (const [partX, partY] of parts) {
      const hidden = hiddenAfterScrolling(element, () => {
        const { left, top, width, height } = boxNow()
        return [left + width * partX, top + height * partY]
      })
      if (hidden) return void faults.add(`"${name}": ${hidden}`)
    }
  }

  await Promise.all(
    document
      .getAnimations()
      .filter(({ effect }) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY)
      .map(({ finished }) => finished.catch(() => {})),
  )
  const page = document.documentElement
  if (page.scrollHeight > innerHeight || page.scrollWidth > innerWidth) {
    faults.add(`The page itself scrolls: it is ${page.scrollWidth}×${page.scrollHeight}`)
  }

  const pressed = [...document.querySelectorAll(PRESSED)].filter((element) => {
    const { width, height } = element.getBoundingClientRect()
    return width > 1 && height > 1 && isShown(element)
  })
  // A button that can't be pressed yet lets fingers through, as some texts do, and still hides what is under it.
  const solid = document.head.appendChild(document.createElement('style'))
  const makeSolid = (selector: string) => {
    // Messages go by themselves, and what is drawn only once it has been scrolled to is there all the same.
    solid.textContent = `${selector} { pointer-events: auto !important } [data-sonner-toaster] { display: none }
      * { content-visibility: visible !important }`
  }
  makeSolid(':disabled, [readonly]')
  for (const name of atHand) {
    const buttons = pressed.filter((element) => textOf(element).startsWith(name))
    if (buttons.length === 0) faults.add(`"${name}": not there`)
    for (const button of buttons) {
      const { left, top, width, height } = button.getBoundingClientRect()
      for (const part of [0.1, 0.9]) {
        const hidden = hiddenBy(button, [left + width / 2, top + height * part])
        if (hidden) faults.add(`"${name}": ${hidden}, and has to be at hand`)
      }
    }
  }
  const CORNERS: Point[] = [
    [0.5, 0.5],
    [0.2, 0.2],
    [0.8, 0.2],
    [0.2, 0.8],
    [0.8, 0.8],
  ]
  for (const element of pressed) look(element, () => element.getBoundingClientRect(), CORNERS)

  makeSolid('::before, ::after { pointer-events: none !important } *')
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) {
    const parent = text.parentElement!
    if (!text.data.trim() || !isShown(parent)) continue
    // A name may end in "…"; an amount may not.
    const end = AMOUNT.test(text.data.trim())
      ? undefined
      : upFrom(parent).find((at) => {
          const { textOverflow, webkitLineClamp, overflowX } = getComputedStyle(at)
          return textOverflow === 'ellipsis' || webkitLineClamp !== 'none' || overflowX === 'clip'
        })
    for (const at of linesOf(text).keys()) {
      const boxNow = () => {
        const line = linesOf(text)[at]!
        if (!end) return line
        const box = end.getBoundingClientRect()
        const [left, top] = [Math.max(line.left, box.left), Math.max(line.top, box.top)]
        return new DOMRect(
          left,
          top,
          Math.min(line.right, box.right) - left,
          Math.min(line.bottom, box.bottom) - top,
        )
      }
      const { width, height } = boxNow()
      if (width < 2 || height < 2) continue
      const MIDDLE: Point[] = [
        [0.05, 0.5],
        [0.5, 0.3],
        [0.5, 0.7],
        [0.95, 0.5],
      ]
      look(parent, boxNow, MIDDLE, text.data.trim().slice(0, 60))
    }
  }
  solid.remove()
  for (const [list, place] of stoodAt) list.scrollTo({ ...place, behavior: 'instant' })
  return [...faults]
}
