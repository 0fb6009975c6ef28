import { roundCents } from '@/shared/money'
import { STANDARD_VAT_RATE, withoutVat } from '@/shared/prices'

/** For a month, without VAT. */
export const EXTRA_TERMINAL_PRICE = 199
export const KITCHEN_SCREEN_PRICE = 149

interface Billed {
  terminal_count: number | null
  kds_count: number | null
  /** Agreed with this company in place of the plan's price, and with VAT. */
  price_override_monthly: number | null
  discount_percent: number | null
  discount_amount: number | null
  plan: { name: string; monthly_price: number | null; max_terminals_per_store: number | null } | null
}

interface BilledAddon {
  quantity: number
  addon: { name: string; monthly_price: number } | null
}

export interface BillLine {
  label: string
  /** How the amount came about, for who adds it up. */
  how?: string
  amount: number
}

/** The terminals that the plan's price includes. */
export const includedTerminals = ({ plan }: Pick<Billed, 'plan'>): number =>
  plan?.max_terminals_per_store || 1

const counted = (count: number, one: string, many = `${one}s`) => `${count} ${count === 1 ? one : many}`

/** What a month costs, line by line: the lines add up to the total. Amounts are without VAT. */
export function monthlyBill(subscription: Billed, addons: readonly BilledAddon[]) {
  const { plan, price_override_monthly: agreed, terminal_count, kds_count } = subscription
  const extraTerminals = Math.max(0, (terminal_count ?? 0) - includedTerminals(subscription))
  const screens = kds_count ?? 0
  const addonCost = roundCents(
    addons.reduce((sum, { quantity, addon }) => sum + (addon?.monthly_price ?? 0) * quantity, 0),
  )
  const lines: BillLine[] = [
    {
      label: `Base: ${plan?.name ?? 'Unknown'}`,
      how: agreed === null ? undefined : 'Your agreed price',
      amount: agreed === null ? (plan?.monthly_price ?? 0) : withoutVat(agreed, null),
    },
    {
      label: counted(extraTerminals, 'extra terminal'),
      how: `${extraTerminals} × R${EXTRA_TERMINAL_PRICE}`,
      amount: extraTerminals * EXTRA_TERMINAL_PRICE,
    },
    {
      label: counted(screens, 'KDS screen'),
      how: `${screens} × R${KITCHEN_SCREEN_PRICE}`,
      amount: screens * KITCHEN_SCREEN_PRICE,
    },
    { label: 'Add-ons', how: counted(addons.length, 'branch activation'), amount: addonCost },
  ]
  const subtotal = lines.reduce((sum, { amount }) => sum + amount, 0)
  const asked = (subtotal * (subscription.discount_percent ?? 0)) / 100 + (subscription.discount_amount ?? 0)
  const discount = Math.min(subtotal, roundCents(asked))
  if (discount > 0) lines.push({ label: 'Discount', amount: -discount })
  const total = roundCents(subtotal - discount)
  const vat = roundCents(total * STANDARD_VAT_RATE)
  return {
    lines: lines.filter(({ amount }, place) => place === 0 || amount !== 0),
    total,
    vat,
    totalWithVat: roundCents(total + vat),
  }
}

interface Activation extends BilledAddon {
  addon_id: string
}

/** One line for each add-on, in the order in which they come. */
export function addonSummary(activations: readonly Activation[]) {
  const lines = new Map<string, { name: string; branches: number; cost: number }>()
  for (const { addon_id, addon, quantity } of activations) {
    const line = lines.get(addon_id) ?? { name: addon?.name ?? 'Unknown', branches: 0, cost: 0 }
    lines.set(addon_id, {
      ...line,
      branches: line.branches + 1,
      cost: roundCents(line.cost + (addon?.monthly_price ?? 0) * quantity),
    })
  }
  return [...lines.values()].map((line) => ({ ...line, where: counted(line.branches, 'branch', 'branches') }))
}
