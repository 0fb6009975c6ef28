import { Bike, ShoppingBag, Utensils } from 'lucide-react'
import { memo, useEffect } from 'react'
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import { Select } from '@/ui/fields/Select'

export type OrderType = 'takeaway' | 'dine-in' | 'delivery'

const TYPES = {
  takeaway: { label: 'Takeaway', icon: ShoppingBag },
  'dine-in': { label: 'Dine-in', icon: Utensils },
  delivery: { label: 'Delivery', icon: Bike },
} as const

interface OrderTypeSelectProps {
  orderType: OrderType
  onOrderTypeChange: (orderType: OrderType) => void
}

export const OrderTypeSelect = memo(function OrderTypeSelect(props: OrderTypeSelectProps) {
  const { orderType, onOrderTypeChange } = props
  const hasDineIn = useCompanyOption('pos.order_type_dinein')
  const hasDelivery = useCompanyOption('pos.order_type_delivery')
  const isAllowed = { takeaway: true, 'dine-in': hasDineIn, delivery: hasDelivery }
  const allowed = (Object.keys(TYPES) as OrderType[]).filter((type) => isAllowed[type])

  // The company may take a kind of order away while the till is open.
  const isRefused = !isAllowed[orderType]
  useEffect(() => {
    if (isRefused) onOrderTypeChange('takeaway')
  }, [isRefused, onOrderTypeChange])

  if (allowed.length === 1) {
    return (
      <p className="flex h-control shrink-0 items-center rounded-md bg-key px-3">
        <TypeLabel type="takeaway" />
      </p>
    )
  }
  return (
    <Select
      aria-label="Order type"
      className="w-38 shrink-0 border-transparent bg-key hover:border-transparent hover:bg-key-hover"
      value={orderType}
      onValueChange={onOrderTypeChange}
      options={allowed.map((type) => ({ value: type, label: <TypeLabel type={type} /> }))}
    />
  )
})

function TypeLabel({ type }: { type: OrderType }) {
  const { label, icon: Icon } = TYPES[type]
  return (
    <span className="flex items-center gap-2">
      <Icon aria-hidden className="size-4 shrink-0" />
      {label}
    </span>
  )
}
