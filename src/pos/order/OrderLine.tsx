import { Lock, Minus, Plus, Trash2 } from 'lucide-react'
import { memo } from 'react'
import { formatMoney } from '@/shared/money'
import { Badge } from '@/ui/Badge'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type CartLine, packNote } from '../cart/cartLine'
import { lineAmount } from '../cart/totals'

interface OrderLineProps {
  line: CartLine
  index: number
  onUpdateQuantity: (index: number, quantity: number) => void
  onRemove: (index: number) => void
  onAskUnlock?: (index: number) => void
}

/** Drawn again only when the line itself changes: an order may have 200 of them. */
export const OrderLine = memo(function OrderLine({ line, index, ...actions }: OrderLineProps) {
  const { onUpdateQuantity, onRemove, onAskUnlock } = actions
  const { name, quantity, maxQuantity } = line
  const isRefund = line.price < 0
  const isLocked = line.sourceLock === 'woocommerce'
  const control = { variant: 'outline', size: 'icon', instantTouch: false } as const
  return (
    <li
      className={cn(
        'flow-root border-b py-1.5 pr-1 pl-2 last:border-b-0',
        isRefund && 'rounded-md border border-destructive/40 bg-destructive/8 last:border-b',
        isLocked && 'rounded-md border border-info/40 bg-info/8 last:border-b',
      )}
    >
      {/* Long texts run on below the buttons. */}
      <div className="float-right ml-2 flex items-center">
        <Button
          {...control}
          className="size-11"
          aria-label={`One less: ${name}`}
          disabled={isLocked}
          onClick={() => onUpdateQuantity(index, quantity - 1)}
        >
          <Minus />
        </Button>
        <output className="min-w-9 px-1 text-center font-semibold text-lg tabular-nums">{quantity}</output>
        <Button
          {...control}
          className="size-11"
          aria-label={`One more: ${name}`}
          disabled={isLocked || (isRefund && Boolean(maxQuantity) && quantity >= maxQuantity!)}
          onClick={() => onUpdateQuantity(index, quantity + 1)}
        >
          <Plus />
        </Button>
        <Button
          {...control}
          variant="ghost"
          className="size-11 text-muted-foreground"
          aria-label={`Remove: ${name}`}
          disabled={isLocked}
          onClick={() => onRemove(index)}
        >
          <Trash2 />
        </Button>
      </div>
      <p className="flex items-center gap-1.5">
        <Name>{name}</Name>
        <SentMark line={line} />
        {isLocked && <LockMark onUnlock={onAskUnlock && (() => onAskUnlock(index))} />}
      </p>
      <LineDetails line={line} />
      <p className="text-muted-foreground text-sm tabular-nums leading-5">
        {signed(line.price)} ea ·{' '}
        <span className="font-semibold text-foreground">{signed(lineAmount(line))}</span>
      </p>
    </li>
  )
})

/** "10 kg", "(6 Pack)": it stands last and tells one article from the next, so a long name is cut before it. */
const SIZE = /\s[(\d].{0,9}$/

function Name({ children: name }: { children: string }) {
  const end = SIZE.exec(name)?.[0] ?? ''
  return (
    <span title={name} className="flex min-w-0 whitespace-pre font-medium text-base leading-5">
      <span className="truncate">{name.slice(0, name.length - end.length)}</span>
      {end}
    </span>
  )
}

const signed = (amount: number) => (amount < 0 ? '-' : '') + formatMoney(Math.abs(amount))

function SentMark({ line: { quantity, sentQuantity = 0 } }: { line: CartLine }) {
  if (sentQuantity <= 0) return null
  // One more of a dish that is cooking already still has to be sent.
  return <Badge variant="success">{sentQuantity >= quantity ? 'Sent' : `Sent ${sentQuantity}`}</Badge>
}

function LockMark({ onUnlock }: { onUnlock?: () => void }) {
  return (
    <button
      type="button"
      title={onUnlock ? 'Manager override to unlock' : 'Online order line'}
      disabled={!onUnlock}
      className="focus-ring touch-area rounded-full"
      onClick={onUnlock}
    >
      <Badge variant="info">
        <Lock aria-hidden />
        ONLINE
      </Badge>
    </button>
  )
}

function LineDetails({ line }: { line: CartLine }) {
  const { variantName, modifiers, removedIngredients, specialNote, comboSelections, refundRef } = line
  const pack = packNote(line)
  const isPlain = !variantName && !modifiers && !removedIngredients && !specialNote && !comboSelections
  if (isPlain && !refundRef && !pack) return null
  return (
    <ul className="text-sm leading-5">
      {pack && <li>{pack}</li>}
      {variantName && (
        <li>
          <Badge variant="secondary">{variantName}</Badge>
        </li>
      )}
      {modifiers?.map((modifier) => {
        const price = modifier.priceAdjustment ?? modifier.price ?? 0
        return (
          <li key={modifier.modifierItemId ?? modifier.name}>
            + {modifier.name}
            {price > 0 && ` (+${formatMoney(price)})`}
          </li>
        )
      })}
      {removedIngredients?.map((ingredient) => (
        <li key={ingredient} className="text-destructive line-through">
          ✕ No {ingredient}
        </li>
      ))}
      {specialNote && <li className="break-words">📝 {specialNote}</li>}
      {comboSelections?.map(({ groupName, productId, productName, priceAdjustment = 0 }) => (
        <li key={`${groupName}${productId}`}>
          ▸ {groupName}: {productName}
          {priceAdjustment !== 0 && ` (${priceAdjustment > 0 ? '+' : ''}${formatMoney(priceAdjustment)})`}
        </li>
      ))}
      {refundRef && <li>📄 Orig: {refundRef}</li>}
    </ul>
  )
}
