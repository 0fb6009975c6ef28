import { useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { LookupField } from '@/ui/fields/LookupField'
import { NumberField } from '@/ui/fields/NumberField'
import { notify } from '@/ui/layers/toast'
import type { Goods } from './delivery'
import { askAtDesk, type DeliveryDesk } from './deliveryDesk'

interface TypeGoodsProps {
  desk: DeliveryDesk
  onGoods: (goods: Goods, quantity: number, unitCost: number) => void
}

/** For goods without a code: search, Enter, quantity, Enter, cost, Enter. */
export function TypeGoods({ desk, onGoods }: TypeGoodsProps) {
  const form = useRef<HTMLFormElement>(null)
  const [goods, setGoods] = useState<Goods | null>(null)
  const [quantity, setQuantity] = useState<number | null>(1)
  const [cost, setCost] = useState<number | null>(0)

  const focus = (name: string) => form.current?.querySelector<HTMLInputElement>(`[name=${name}]`)?.focus()

  function add() {
    if (!goods) return
    if (!quantity || quantity <= 0)
      return notify.error('Quantity required', { description: 'Enter a quantity above zero.' })
    onGoods(goods, quantity, cost ?? 0)
    setGoods(null)
    setQuantity(1)
    setCost(0)
    focus('goods')
  }

  return (
    <form
      ref={form}
      className="grid gap-3"
      onSubmit={(event) => {
        event.preventDefault()
        add()
      }}
    >
      <div className="flex flex-wrap items-end gap-3">
        <Field label="Product" className="min-w-60 grow">
          {(aria) => (
            <LookupField
              {...aria}
              name="goods"
              autoFocus
              placeholder="Search name or SKU"
              shown={goods?.name ?? ''}
              queryKey={['products', 'goods-in', desk.branchId]}
              search={async (text) => {
                const { scanned, goods: found } = await askAtDesk(desk, 'find_goods', { text })
                return (scanned ? [scanned] : found).map((product) => ({
                  value: product.id,
                  label: product.name,
                  detail: product.sku,
                  product,
                }))
              }}
              onChoose={(option) => {
                setGoods(option?.product ?? null)
                setCost(option?.product.cost_excl ?? 0)
                if (option) focus('quantity')
              }}
            />
          )}
        </Field>
        <Field label="Qty received" className="w-28">
          {(aria) => (
            <NumberField
              {...aria}
              name="quantity"
              min={0}
              decimals={3}
              trimZeros
              value={quantity}
              onValueChange={setQuantity}
              onKeyDown={(event) => {
                if (event.key !== 'Enter') return
                event.preventDefault()
                focus('cost')
              }}
            />
          )}
        </Field>
        <Field label="Unit cost" className="w-28">
          {(aria) => (
            <NumberField
              {...aria}
              name="cost"
              min={0}
              decimals={4}
              trimZeros
              value={cost}
              onValueChange={setCost}
            />
          )}
        </Field>
        <Button type="submit" variant="outline" disabled={!goods}>
          Add
        </Button>
      </div>
      <p className="text-muted-foreground text-xs">
        Keyboard-first: search → Enter → qty → Enter → cost → Enter adds the line.
      </p>
    </form>
  )
}
