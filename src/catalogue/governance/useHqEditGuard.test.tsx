/*
 * Tests useHqEditGuard through a small page with one guarded button. Each case sets the portal
 * type and the head office flag that the mocked hooks read, then presses twice: first with the
 * question answered no, then with yes. The calls to change show whether the guard ran it at once,
 * after agreement or not at all.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import type { PortalScope } from '@/core/portal/portalScope'
import { useHqEditGuard } from './useHqEditGuard'

/**
 * Hoisted because vitest lifts vi.mock above the imports, and the mock factories need these
 * objects.
 */
const place = vi.hoisted(() => ({ type: 'branch' as PortalScope['type'], isHeadOffice: true }))
const confirm = vi.hoisted(() => vi.fn())
vi.mock('@/ui/layers/confirm', () => ({ confirm }))
vi.mock('@/core/portal/PortalProvider', () => ({
  usePortalContext: () => ({ context: { type: place.type, tenantId: 'pies' } }),
}))
vi.mock('@/catalogue/products/useMenuLock', () => ({
  useMenuLock: () => ({ isFranchisor: place.isHeadOffice, isLoading: false }),
}))

const change = vi.fn()
beforeEach(() => vi.clearAllMocks())

function Page() {
  const { canEdit, guard, banner } = useHqEditGuard('Combos')
  return (
    <>
      {banner}
      <button type="button" onClick={() => guard('Delete combo', change)}>
        {canEdit ? 'Delete' : 'Closed'}
      </button>
    </>
  )
}

it.each([
  ['customer', true, 'at once'],
  ['branch', true, 'when he agrees'],
  ['franchisee', true, 'when he agrees'],
  ['branch', false, 'never'],
  ['customer', false, 'never'],
] as const)(
  'lets who stands at a %s change what all branches share, head office: %s, %s',
  async (type, isHeadOffice, when) => {
    // Set before the render, since the mocked hooks read place while Page renders.
    Object.assign(place, { type, isHeadOffice })
    render(<Page />)
    const press = async (agrees: boolean) => {
      confirm.mockResolvedValue(agrees)
      await act(async () => fireEvent.click(screen.getByRole('button')))
    }
    await press(false)
    expect(change).toHaveBeenCalledTimes(when === 'at once' ? 1 : 0)
    // Cleared so that the second press is counted alone.
    change.mockClear()
    await press(true)
    expect(change).toHaveBeenCalledTimes(when === 'never' ? 0 : 1)
    expect(screen.queryByText('Read-only at branch level') !== null).toBe(when === 'never')
  },
)
