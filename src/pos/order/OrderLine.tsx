import { FileText, Lock, Minus, NotebookPen, Plus, Trash2, Undo2 } from 'lucide-react'
import { memo } from 'react'
import { type CartLine, isRefundLine, packNote } from '@/sale/cart/cartLine'
import { lineAmount } from '@/sale/cart/totals'
import { perUnit, quantityText } from '@/sale/cart/typedQuantity'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'

interface OrderLineProps {
  line: CartLine
  index: number
  onUpdateQuantity: (index: number, quantity: number) => void
  onRemove: (index: number) => void
  onRetype: (line: CartLine) => void
  onAskUnlock?: (index: number) => void
}

/** Drawn again only when the line itself changes: an order may have 200 of them. */
export const OrderLine = memo(function OrderLine({ line, index, ...actions }: OrderLineProps) {
  const { onUpdateQuantity, onRemove, onRetype, onAskUnlock } = actions
  const { name, quantity, typedUnit } = line
  const isRefund = line.price < 0
  const isLocked = line.sourceLock === 'woocommerce'
  const isFixed = isLocked || isRefundLine(line)
  const control = { variant: 'ghost', size: 'icon', instantTouch: false } as const
  return (
    <li
      className={cn(
        'flex items-start border-hairline border-b pl-1 last:border-b-0',
        isRefund && 'bg-destructive/8',
        isLocked && 'bg-info/8',
      )}
    >
      <div className="min-w-0 flex-1 py-1 leading-5">
        <p className="flex flex-wrap items-center gap-x-1.5">
          <span title={name} className="line-clamp-2 break-words font-medium text-base leading-5">
            {isRefundLine(line) && <Undo2 aria-hidden className="mr-1 inline size-4 align-[-2px]" />}
            {name}
          </span>
          <SentMark line={line} />
          {isLocked && <LockMark onUnlock={onAskUnlock && (() => onAskUnlock(index))} />}
        </p>
        <LineDetails line={line} />
        {/* The amounts stand below each other, beside the buttons. */}
        <p className="flex flex-wrap items-baseline gap-x-2 text-muted-foreground text-sm tabular-nums leading-5">
          <span className="whitespace-nowrap">
            {money(line.price) + (perUnit(typedUnit) || ' ea')}
            <span className="sr-only"> · </span>
          </span>
          <span className="ml-auto font-semibold text-base text-foreground leading-5">
            {money(lineAmount(line))}
          </span>
        </p>
      </div>
      <div className="ml-2 flex shrink-0 items-center py-0.5">
        {isTyped(line) ? (
          <Button
            {...control}
            className={`${STEP} w-29 px-0 font-semibold text-base tabular-nums`}
            aria-label={`Quantity ${quantityText(quantity, typedUnit)}: ${name}`}
            disabled={isFixed}
            onClick={() => onRetype(line)}
          >
            {quantityText(quantity, typedUnit)}
          </Button>
        ) : (
          <>
            <Button
              {...control}
              className={STEP}
              aria-label={`One less: ${name}`}
              disabled={isFixed}
              onClick={() => onUpdateQuantity(index, quantity - 1)}
            >
              <Minus />
            </Button>
            <output className="min-w-7 text-center font-semibold text-lg tabular-nums">{quantity}</output>
            <Button
              {...control}
              className={STEP}
              aria-label={`One more: ${name}`}
              disabled={isFixed}
              onClick={() => onUpdateQuantity(index, quantity + 1)}
            >
              <Plus />
            </Button>
          </>
        )}
        <Button
          {...control}
          className="-mr-1 size-11 text-muted-foreground"
          aria-label={`Remove: ${name}`}
          disabled={isFixed}
          onClick={() => onRemove(index)}
        >
          <Trash2 />
        </Button>
      </div>
    </li>
  )
})

/** 44 px to hit, of which 36 are seen. */
const STEP = 'size-11 rounded-lg bg-key bg-clip-content p-1 hover:bg-key-hover'

/** Also what comes from a document that doesn't say how its goods are sold: one less than 0.75 would be none. */
const isTyped = ({ typedUnit, quantity }: CartLine) => Boolean(typedUnit) || !Number.isInteger(quantity)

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
            {price > 0 && ` (+${money(price)})`}
          </li>
        )
      })}
      {removedIngredients?.map((ingredient) => (
        <li key={ingredient}>✕ No {ingredient}</li>
      ))}
      {specialNote && (
        <li className="break-words font-medium">
          <NotebookPen aria-hidden className="mr-1 inline size-3.5 align-[-2px]" />
          {specialNote}
        </li>
      )}
      {comboSelections?.map(({ groupName, productId, productName, priceAdjustment = 0 }) => (
        <li key={`${groupName}${productId}`}>
          ▸ {groupName}: {productName}
          {priceAdjustment !== 0 && ` (${priceAdjustment > 0 ? '+' : ''}${money(priceAdjustment)})`}
        </li>
      ))}
      {refundRef && (
        <li>
          <FileText aria-hidden className="mr-1 inline size-3.5 align-[-2px]" />
          Orig: {refundRef}
        </li>
      )}
    </ul>
  )
}
