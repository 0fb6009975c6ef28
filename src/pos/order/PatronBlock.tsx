import { CreditCard, Tag, User, X } from 'lucide-react'
import { memo } from 'react'
import { useTerminalSettings } from '@/device/settings/useTerminalSettings'
import type { SelectedPatron, TillPatronAccount } from '@/sale/saleSnapshot'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'

export interface PatronBlockProps {
  selectedPatron: SelectedPatron | null
  patronAccount?: TillPatronAccount | null
  /** Of the price level in force. */
  priceLevelName?: string | null
  /** Whether the cashier may look members up, and sell at a member's price level. */
  canLookupPatron?: boolean
  canApplyPriceLevel?: boolean
  onPatronLookup: () => void
  onClearPatron: () => void
}

const ICON = 'mr-1 inline size-3.5 shrink-0 align-[-2px]'

/** Whom the sale is for, or the way to say so. */
export const PatronBlock = memo(function PatronBlock(props: PatronBlockProps) {
  const { selectedPatron: patron, patronAccount: account } = props
  const { priceLevelName, canLookupPatron = true, canApplyPriceLevel = true } = props
  const { requireClient } = useTerminalSettings()
  if (!patron) {
    const mayLink = requireClient || canLookupPatron
    return (
      <span
        className="flex min-w-0 flex-1"
        title={mayLink ? undefined : 'You lack the "Do Loyalty Check" permission'}
      >
        <Button
          variant="outline"
          className="min-w-0 flex-1 px-2 text-sm leading-4"
          disabled={!mayLink}
          onClick={props.onPatronLookup}
        >
          <span className="line-clamp-2 whitespace-normal">
            {requireClient ? '+ Link client / debtor' : '+ Link loyalty member'}
          </span>
        </Button>
      </span>
    )
  }
  return (
    <div className="flex min-w-0 flex-1 basis-60 items-start gap-1">
      <div className="grid min-h-12 min-w-0 flex-1 grid-cols-1 content-center text-sm leading-5">
        <p className="flex items-center font-medium text-base">
          <User aria-hidden className={ICON} />
          <span className="truncate">{patron.name}</span>
          <span className="shrink-0 whitespace-pre"> • {patron.loyalty_points ?? 0} pts</span>
        </p>
        {account?.status === 'active' && (
          <p className="truncate tabular-nums">
            <CreditCard aria-hidden className={ICON} />
            Acct: {money(account.balance)} / {money(account.credit_limit)}
          </p>
        )}
        {priceLevelName && canApplyPriceLevel && (
          <p className="truncate">
            <Tag aria-hidden className={ICON} />
            {priceLevelName}
          </p>
        )}
        {patron.price_level_id && !canApplyPriceLevel && (
          <p className="text-muted-foreground" title={'You lack the "Apply Price Level" permission'}>
            <Tag aria-hidden className={ICON} />
            Tier pricing locked
          </p>
        )}
      </div>
      <Button variant="ghost" size="icon" aria-label="Unlink" onClick={props.onClearPatron}>
        <X />
      </Button>
    </div>
  )
})

export const PermissionBadges = memo(function PermissionBadges({
  canLookupPatron = true,
  canApplyPriceLevel = true,
}: Partial<PatronBlockProps>) {
  const permissions = [
    ['Loyalty', canLookupPatron],
    ['Tier pricing', canApplyPriceLevel],
  ] as const
  return (
    <p className="flex gap-2 text-muted-foreground text-xs">
      Permissions:
      {permissions.map(([name, isGranted]) => (
        <span key={name} className={isGranted ? '' : 'line-through opacity-70'}>
          {isGranted ? '✓' : '✕'} {name}
        </span>
      ))}
    </p>
  )
})
