import { expect, it } from 'vitest'
import { articleHtml } from './articleHtml'

/** The fragment as it stands on the page, without classes. */
function shown(content: string): string {
  const page = document.createElement('div')
  page.innerHTML = articleHtml(content)
  for (const element of page.querySelectorAll('[class]')) element.removeAttribute('class')
  return page.innerHTML.replaceAll('<p></p>', '')
}

it.each([
  ['Text\n\n## Title\n- one\n- two', '<p>Text</p><h2>Title</h2><br><li>one</li><br><li>two</li>'],
  ['#### four\n-none\n* none\n - none', '<p>#### four<br>-none<br>* none<br> - none</p>'],
  ['12. late', '<li>late</li>'],
  ['**a** and **b**\n**c\nd**', '<strong>a</strong> and <strong>b</strong><br>**c<br>d**'],
  ['`**x**`\\n> noted', '<code><strong>x</strong></code><br><blockquote>noted</blockquote>'],
  ['# A\r\n- b\r\n\r\nc', '<h1>A</h1>\n<br><li>b</li>\n<br>\n<br>c'],
  ['a\n | alone | \nb', '<p>a<br>| alone |<br>b</p>'],
  [
    '| **A** | B |\n|:--|--:|\n| 1 | 2 | 3 |',
    '<div><table><thead><tr><th><strong>A</strong></th><th>B</th></tr></thead><tbody><tr><td>1</td><td>2</td><td>3</td></tr></tbody></table></div>',
  ],
  ['|--|--|\n|--|--|', ''],
  // Signs that a replacement would take for a group of its pattern.
  ['- costs $1 and $&', '<li>costs $1 and $&amp;</li>'],
])('writes %j as the page shows it', (content, html) => {
  expect(shown(content)).toBe(html)
})

it('shows pictures, and keeps what could run or post out of an article', () => {
  expect(shown('### ![Till](/till.png)')).toBe('<h3><img src="/till.png" alt="Till" loading="lazy"></h3>')
  const page = document.createElement('div')
  page.innerHTML = articleHtml(
    `Before <script>alert(1)</script><iframe src="https://a.example"></iframe><form><input></form>
     <b onclick="alert(1)" style="position:fixed">bold</b> <svg onload="alert(1)"></svg>
     <a href="javascript:alert(1)">link</a> ![x" onerror="alert(1)](x) after`,
  )
  expect(page.textContent).toMatch(/Before.*bold.*link.*after/s)
  expect(page.innerHTML).not.toMatch(/alert|iframe|form|input|svg|style/)
})
