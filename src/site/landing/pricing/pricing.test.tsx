/*
 * Checks the whole pricing section against mocked reads of the price list and the public rows. The
 * first test lets the prices come and the add-ons fail, the second the reverse, so together they
 * show that add-ons depend on prices but not prices on add-ons.
 */
import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { readPriceList } from '../../priceList'
import { readPublicRows } from '../../siteApi'
import { PricingSection } from '../sections/PricingSection'

vi.mock('../../priceList')
vi.mock('../../siteApi')

/**
 * Slug and id are the same, and the name contains the slug, so that `priceOf` can find the card by
 * it.
 */
const plan = (slug: string, monthly_price: number | null, yearly_price: number | null) => ({
  id: slug,
  slug,
  name: `The ${slug} plan`,
  description: null,
  monthly_price,
  yearly_price,
})

/**
 * Gathers the figure, or the word in its place, and any line with "/year", in document order. The
 * text is matched on an element's own words but returned with its children's. That is why a yearly
 * price under monthly billing gives "R12,000/year excl. VAT | R12,000": first the paragraph, then
 * the `strong` inside it.
 */
const priceOf = (slug: string) =>
  within(screen.getByText(`The ${slug} plan`).closest('li')!)
    .getAllByText(/^(R[\d,]+|Free|Custom)$|\/year/, { selector: 'strong, p' })
    .map(({ textContent }) => textContent)
    .join(' | ')

it('shows each plan’s price for the chosen cycle, and one that has a single price by that', async () => {
  // The last pair is what the card shows with the switch off, then on. The franchisor row has
  // prices and is still expected as "Custom".
  const cases: [slug: string, monthly: number | null, yearly: number | null, shown: [string, string]][] = [
    ['free', 0, 0, ['Free', 'Free']],
    ['starter', 699, 6990, ['R699', 'R583 | R6,990/year excl. VAT']],
    ['build', 1499, 0, ['R1,499', 'R1,499']],
    ['seasonal', null, 12000, ['R12,000/year excl. VAT | R12,000', 'R1,000 | R12,000/year excl. VAT']],
    ['enterprise', null, null, ['Custom', 'Custom']],
    ['franchisor', 9999, 99990, ['Custom', 'Custom']],
  ]
  vi.mocked(readPriceList).mockResolvedValue(
    cases.map(([slug, ...prices]) => plan(slug, prices[0], prices[1])),
  )
  vi.mocked(readPublicRows).mockRejectedValue(new Error('No add-ons today'))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  render(<PricingSection />)
  await screen.findByText('The free plan')
  // Read before the switch is touched, so this also fixes monthly as the cycle to begin with.
  expect(cases.map(([slug]) => priceOf(slug))).toEqual(cases.map(([, , , [monthly]]) => monthly))
  await userEvent.click(screen.getByRole('switch'))
  expect(cases.map(([slug]) => priceOf(slug))).toEqual(cases.map(([, , , [, annual]]) => annual))

  // The links follow the order of `cases`, one for each plan.
  expect(
    screen.getAllByRole('link').map((link) => [link.textContent!.trim(), link.getAttribute('href')]),
  ).toEqual([
    ['Start Free', '/auth?mode=signup'],
    ['Start Trial', '/auth?mode=signup'],
    ['Start Trial', '/auth?mode=signup'],
    ['Get Started', '/auth?mode=signup'],
    ['Book a Demo', '/#contact'],
    ['Request Quote', '/#contact'],
  ])
  expect(screen.queryByText('Extend Your Plan')).toBeNull()
})

it('leads to the contact form while there are no prices, whatever else was read', async () => {
  vi.mocked(readPriceList).mockRejectedValue(new Error('No connection'))
  // This read succeeds on purpose: the add-on must stay hidden because the prices failed, not
  // because it is missing.
  vi.mocked(readPublicRows).mockResolvedValue([{ id: '1', name: 'Extra till', monthly_price: 199 }])
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  render(<PricingSection />)
  // Waits for the fallback link first. Only then do the checks for absence mean anything, since
  // before the reads settle there is nothing to find either.
  expect(await screen.findByRole('link', { name: 'Request Pricing' })).toHaveAttribute('href', '#contact')
  expect(screen.queryByText('Extra till')).toBeNull()
  expect(screen.queryByRole('table')).toBeNull()
})
