/*
 * Drives the contact form as a visitor would, against a fetch that refuses the first message and
 * accepts the second. It checks that a refusal leaves the fields filled, that success empties
 * them, and what the request carries. NotifierArea is rendered alongside because the outcome
 * appears only as a notification.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { NotifierArea } from '@/ui/layers/ToastAreas'
import { ContactSection } from './ContactSection'

// Gives the real fetch back even when an expectation has failed.
afterEach(() => vi.unstubAllGlobals())

it('keeps a question until the server has really taken it', async () => {
  const answers = [
    { ok: false, error: 'Too many messages were sent today.' },
    { success: true, ticket: { ticket_number: 'WEB-000007' } },
  ]
  // Each call takes the next answer off the list, so the order of the answers is the order of the
  // clicks.
  const fetch = vi.fn(async (_address: string, _request: RequestInit) => Response.json(answers.shift()))
  vi.stubGlobal('fetch', fetch)
  render(
    <>
      <ContactSection />
      <NotifierArea />
    </>,
  )
  const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name)
  await userEvent.type(field('Name'), 'Thandi')
  await userEvent.type(field('Email'), 'thandi@example.co.za')
  // Pasted in one go with the country code, to show that the field turns it into the 0821234567
  // expected in the body below.
  await userEvent.click(field('Phone (10 digits)'))
  await userEvent.paste('+27 82 123 4567')
  await userEvent.selectOptions(field('Enquiry'), 'Pricing Enquiry')

  await userEvent.click(screen.getByRole('button', { name: 'Send' }))
  await screen.findByText('Too many messages were sent today.')
  // The refusal has to be on screen before this check, or it would pass simply because the answer
  // hadn't come yet.
  expect(field('Name')).toHaveValue('Thandi')

  await userEvent.click(screen.getByRole('button', { name: 'Send' }))
  await screen.findByText(/^Your reference is WEB-000007\./)
  expect(field('Name')).toHaveValue('')
  // The body of the second request: fields left untouched are sent as empty strings, and the
  // enquiry as its key, not its label.
  expect(JSON.parse(String(fetch.mock.lastCall![1].body))).toEqual({
    lead_type: 'contact_form',
    name: 'Thandi',
    surname: '',
    company: '',
    email: 'thandi@example.co.za',
    phone: '0821234567',
    message: '',
    enquiry: 'pricing',
  })
})
