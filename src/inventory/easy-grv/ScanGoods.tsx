import { useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import type { Goods } from './delivery'
import { askAtDesk, type DeliveryDesk } from './deliveryDesk'

interface ScanGoodsProps {
  desk: DeliveryDesk
  onGoods: (goods: Goods, quantity: number) => void
}

/** The quickest way: each scan counts what its code stands for, a case of 24 as 24. */
export function ScanGoods({ desk, onGoods }: ScanGoodsProps) {
  const field = useRef<HTMLInputElement>(null)
  const [text, setText] = useState('')
  const [offered, setOffered] = useState<readonly Goods[]>([])

  function take(goods: Goods, quantity = 1) {
    onGoods(goods, quantity)
    setText('')
    setOffered([])
    field.current?.focus()
  }

  const search = useSave((wanted: string) => askAtDesk(desk, 'find_goods', { text: wanted }), {
    failure: 'Scan failed',
    onSaved({ scanned, goods }, wanted) {
      if (scanned) return take(scanned, scanned.packQty)
      setOffered(goods)
      field.current?.select()
      if (goods.length === 0)
        notify.error('No match', { description: `Nothing found for "${wanted}". Search by name below.` })
    },
  })

  return (
    <form
      className="grid gap-3"
      onSubmit={(event) => {
        event.preventDefault()
        if (text.trim() && !search.isPending) search.mutate(text.trim())
      }}
    >
      <Field label="Scan a barcode (scan again to increment)">
        {(aria) => (
          <div className="flex gap-2">
            <Input
              {...aria}
              ref={field}
              autoFocus
              autoComplete="off"
              placeholder="Scan or type a barcode / name, then Enter"
              value={text}
              onValueChange={setText}
            />
            <Button type="submit" variant="outline" disabled={search.isPending || !text.trim()}>
              {search.isPending ? 'Searching…' : 'Search'}
            </Button>
          </div>
        )}
      </Field>
      {offered.length > 0 && (
        <div>
          <p className="mb-1 text-muted-foreground">No barcode match — pick the product:</p>
          <GoodsChoices goods={offered} onChoose={take} />
        </div>
      )}
    </form>
  )
}

/** Products to pick from, each a button that a finger hits. */
export function GoodsChoices({
  goods,
  onChoose,
}: {
  goods: readonly Goods[]
  onChoose: (goods: Goods) => void
}) {
  return (
    <ul className="flex flex-wrap gap-2">
      {goods.map((product) => (
        <li key={product.id}>
          <Button type="button" variant="outline" onClick={() => onChoose(product)}>
            {product.name}
            {product.sku && <span className="text-muted-foreground">{product.sku}</span>}
          </Button>
        </li>
      ))}
    </ul>
  )
}
