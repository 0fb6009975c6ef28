import { afterEach, expect, it } from 'vitest'
import { buildRemoteSelector } from './remoteSelector'

afterEach(() => document.body.replaceChildren())

it('names an element so that the device finds this one and no other', () => {
  const shelf = (name: string) =>
    `<div><ul><li></li></ul><ul><li></li><li></li><li id="${name}"></li></ul></div>`
  document.body.insertAdjacentHTML(
    'beforeend',
    `
    <div><i></i><ul><li></li><li></li><li class="third"></li></ul></div>
    <div><button id="pay"></button><button data-testid="serial-progress-7"></button><b data-id=""></b></div>
    <p data-key="twice"></p><p data-key="twice" class="second"></p>
    <section><div><div><div><div><div><div><div><u></u></div></div></div></div></div></div></div></section>
    <main><div><div><div><div><div><div><div><s></s></div></div></div></div></div></div></div></main>
    <main><div><div><div><div><div><div><div><s class="deep"></s></div></div></div></div></div></div></div></main>
    ${shelf('1st shelf')}`,
  )
  const selectors: [string, string][] = [
    ['#pay', '#pay'],
    ['[data-testid]', '[data-testid="serial-progress-7"]'],
    ['.third', 'div:nth-child(1)>ul:nth-child(2)>li:nth-child(3)'],
    ['b', 'div:nth-child(2)>b:nth-child(3)'],
    ['u', `${'div:nth-child(1)>'.repeat(5)}u:nth-child(1)`],
    ['.second', 'p:nth-child(4)'],
    ['[id^="1st"]', '#\\31 st\\ shelf'],
    ['body', 'body'],
  ]
  for (const [element, selector] of selectors) {
    expect(buildRemoteSelector(document.querySelector(element)!)).toBe(selector)
  }
  // Its nearest steps are those of another element, which comes first.
  const deep = document.querySelector('.deep')!
  expect(document.querySelector(buildRemoteSelector(deep))).toBe(deep)
})
