import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { expect, it, vi } from 'vitest'
import { FormPart } from '@/ui/record/FormPart'
import { type AppSettings, launchChecklist, normaliseHexColour, slugify, withSlugs } from './appSettings'
import { CustomerAppSettingsForm } from './CustomerAppSettingsForm'

const save = vi.hoisted(() => vi.fn(async (_change: { changes: object }) => null))
vi.mock('@/core/writes', async (original) => ({
  ...(await original<typeof import('@/core/writes')>()),
  saveRow: () => save,
}))

it('forms the slug when its field is left, and saves what was changed alone', async () => {
  const settings = {
    id: 's1',
    tenant_slug: 'old',
    primary_color: '#3b82f6',
    accent_color: '#0bb8d4',
    app_status: 'live',
    wallet_enabled: true,
  } as AppSettings
  const form = (
    <FormPart>
      <CustomerAppSettingsForm company={{ id: 'c1', name: 'My Shop', slug: 'my-shop' }} settings={settings} />
    </FormPart>
  )
  render(
    <QueryClientProvider client={new QueryClient()}>
      <RouterProvider router={createMemoryRouter([{ path: '/', element: form }])} />
    </QueryClientProvider>,
  )
  const field = screen.getByLabelText('Tenant slug')
  await userEvent.clear(field)
  await userEvent.type(field, 'my-')
  expect(field).toHaveValue('my-')
  await userEvent.type(field, 'Shop!')
  await userEvent.tab()
  expect(field).toHaveValue('my-shop')
  await userEvent.click(screen.getByRole('button', { name: 'Save app settings' }))
  await waitFor(() => expect(save).toHaveBeenCalled())
  expect(save.mock.calls[0]![0].changes).toEqual({ tenant_slug: 'my-shop' })
})

it.each([
  ['3B82F6', '#3b82f6'],
  ['hsl(217, 91%, 60%)', '#3c83f6'],
  ['217 91% 60%', '#3c83f6'],
  ['hsla(217, 91%, 60%, 0.5)', '#3c83f6'],
  ['-30 100% 50%', '#ff0080'],
  ['1.2.3 50% 50%', '#000000'],
  ['blue', '#000000'],
])('reads the colour %s as %s', (text, colour) => {
  expect(normaliseHexColour(text, '#000000')).toBe(colour)
})

it('makes a part of an address of any name', () => {
  expect(['  My Shop! ', '', 'a'.repeat(60)].map(slugify)).toEqual(['my-shop', 'client-app', 'a'.repeat(48)])
})

it.each<[string, Partial<AppSettings>, number]>([
  ['nothing', {}, 2],
  ['payments without anything to pay', { payments_enabled: true }, 1],
  ['payments for orders', { payments_enabled: true, online_ordering_enabled: true }, 2],
  ['a live app without a name', { app_status: 'live', tenant_slug: 'a' }, 2],
  ['one of two links', { terms_url: 'a', support_phone: '1' }, 3],
])('counts what is done with %s', (_, settings, done) => {
  expect(launchChecklist(settings).filter(({ isDone }) => isDone)).toHaveLength(done)
})

it('suggests no slug to two companies', () => {
  const [long, id] = ['x'.repeat(60), '']
  const companies = [
    { id, name: 'Corner Café', code: 'CC-1' },
    { id, name: 'Corner Café', code: 'CC-2' },
    { id, name: 'Biltong', code: null },
    { id, name: ' ', code: 'C7' },
    { id, name: long, code: 'A' },
    { id, name: long, code: 'B' },
  ]
  expect(withSlugs(companies).map(({ slug }) => slug)).toEqual([
    'corner-caf-cc-1',
    'corner-caf-cc-2',
    'biltong',
    'c7',
    `${'x'.repeat(46)}-a`,
    `${'x'.repeat(46)}-b`,
  ])
})
