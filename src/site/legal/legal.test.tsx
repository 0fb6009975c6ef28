/*
 * Opens each legal document through its route and checks the result: no marks left in the text, no
 * links to nowhere, and contents that lead to the right sections. A last test feeds LegalText a
 * small text of its own, to check gaps, nested lists and the kinds of link.
 */
import { render, screen, within } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { hasPage, ROUTES } from '@/core/routes/routes'
import { LEGAL_DOCUMENTS } from './documents'
import { LegalText } from './LegalText'

// Scrolling does nothing in these tests. `void` matters: Vitest calls a function returned from
// beforeEach as clean-up, and a spy is a function.
beforeEach(() => void vi.spyOn(window, 'scrollTo').mockImplementation(() => {}))

/**
 * Goes through ROUTES rather than importing the page, so a document without a route fails too.
 */
async function open(path: string) {
  const { default: Page } = await ROUTES.find((route) => route.path === path)!.load!()
  return render(<Page />, { wrapper: MemoryRouter })
}

const DOCUMENTS = ['/terms', '/popia', ...LEGAL_DOCUMENTS.map(({ slug }) => `/legal/${slug}`)]

it.each(DOCUMENTS)('%s is set without left-over marks, and none of its links leads nowhere', async (path) => {
  const { container } = await open(path)
  // Finds braces of unknown placeholders, asterisks, the middle of a broken link, and signs that
  // should have begun a block.
  expect(container.textContent).not.toMatch(/[{}*]|\]\(|##|^[-~>] /m)
  for (const link of container.querySelectorAll('a')) {
    const target = link.getAttribute('href')!
    if (target.startsWith('#')) expect(container.querySelector(target), target).not.toBeNull()
    else if (target.startsWith('/')) expect(hasPage(target.split(/[?#]/)[0]!), target).toBe(true)
  }
})

// 37 links are the 36 sections and the schedule for support.
it.each([
  ['/terms', 37, /^12\. CONSIDERATION/],
  ['/popia', 13, /^12\. PRESCRIBED/],
])('the contents of %s name each section by its number', async (path, links, twelfth) => {
  const { container } = await open(path)
  const contents = within(screen.getByRole('navigation', { name: 'Contents' })).getAllByRole('link')
  expect(contents).toHaveLength(links)
  // Index 11 is the twelfth link, so a shift between contents and headings shows here.
  expect(container.querySelector(contents[11]!.getAttribute('href')!)).toHaveTextContent(twelfth)
})

it('marks what is still to be filled in, and opens pages of others without telling them where one was', () => {
  // Joined by blank lines, these become three blocks: a numbered sub-clause, a list with one
  // nested item, and a paragraph.
  const text = [
    '5.1. At least [**12** months], see [Terms](/terms).',
    '- one\n  - within one\n- two, by [the Ombud](https://ombud.example)',
    '[the Regulator](https://regulator.example "same tab")',
  ]
  render(<LegalText text={text.join('\n\n')} />, { wrapper: MemoryRouter })
  expect(screen.getByRole('mark')).toHaveTextContent('[12 months]')
  // The nested list has to lie within the item "one", not beside it.
  expect(screen.getByText('within one').closest('ul')!.parentElement).toHaveTextContent(/^one/)
  expect(screen.getByRole('link', { name: 'the Ombud' })).toHaveAttribute('rel', 'noreferrer')
  expect(screen.getByRole('link', { name: 'the Regulator' })).not.toHaveAttribute('target')
  expect(screen.getByRole('link', { name: 'Terms' })).toHaveAttribute('href', '/terms')
})
