import { useWatch } from 'react-hook-form'
import { money, percent } from '@/shared/officeText'
import { marginsOf } from '@/shared/prices'
import { State } from '@/ui/figures/State'
import { FactRow } from '@/ui/page/Facts'
import type { ProductControl } from './ProductFields'

/** What the typed price leaves over the typed cost, with every key. */
export function MarginFigures({ control }: { control: ProductControl }) {
  const [cost, sell, vatType] = useWatch({ control, name: ['cost_excl', 'retail_incl', 'vat_type'] })
  const { sellExcl, grossProfit, profit, markup } = marginsOf(cost ?? 0, sell ?? 0, vatType)
  const isLoss = grossProfit < 0
  return (
    <div className="sm:col-span-6">
      <FactRow
        facts={[
          { label: 'Sell Excl VAT', value: sellExcl > 0 ? money(sellExcl) : '—' },
          {
            label: 'GP %',
            value: isLoss ? <State needs="now">{percent(grossProfit)}</State> : percent(grossProfit),
          },
          { label: 'Profit', value: money(profit) },
          { label: 'Markup %', value: percent(markup) },
        ]}
      />
    </div>
  )
}
