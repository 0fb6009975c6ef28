import { roundCents } from '@/shared/money'

interface Activation {
  addon_id: string
  quantity: number
  addon: { name: string; monthly_price: number } | null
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
  return [...lines.values()].map((line) => ({
    ...line,
    where: `${line.branches} ${line.branches === 1 ? 'branch' : 'branches'}`,
  }))
}
