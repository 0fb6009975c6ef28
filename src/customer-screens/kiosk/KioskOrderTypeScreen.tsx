/*
 * Asks whether the guest eats here or takes his order away, and then whether he wants to sign in
 * as a member. Choosing a type only marks it; the step is finished by onPick, which gets the type
 * together with the member, or null for a guest without one. The sign-in opens in the same page in
 * place of the two lower buttons.
 */
import { type LucideIcon, ShoppingBag, UtensilsCrossed } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type Business, KioskHeader } from './KioskHeader'
import { type KioskOrderType, type KioskPatron, ORDER_TYPE_NAMES } from './kioskOrder'
import { MemberSignIn } from './MemberSignIn'

/**
 * Also the order in which the two stand on the screen, from left to right.
 */
const TYPES: [KioskOrderType, LucideIcon][] = [
  ['dinein', UtensilsCrossed],
  ['takeaway', ShoppingBag],
]

interface KioskOrderTypeScreenProps {
  business: Business
  branchId: string
  /**
   * The member is null when the guest goes on without signing in, and also when his number is not
   * known.
   */
  onPick: (orderType: KioskOrderType, member: KioskPatron | null) => void
  onBack: () => void
}

export function KioskOrderTypeScreen({ business, branchId, onPick, onBack }: KioskOrderTypeScreenProps) {
  // Never goes back to null once it is set. The `chosen!` below rests on this: the buttons that
  // lead there are invisible until a type is chosen, and a hidden element takes neither presses
  // nor focus.
  const [chosen, setChosen] = useState<KioskOrderType | null>(null)
  // Skipping sets it back to false, which unmounts the sign-in and forgets the number typed so
  // far. The chosen type stays.
  const [isSigningIn, setSigningIn] = useState(false)
  return (
    <div className="flex h-full flex-col">
      <KioskHeader business={business} title={business.name}>
        <Button variant="outline" size="lg" onClick={onBack}>
          Cancel
        </Button>
      </KioskHeader>
      <main className="mx-auto flex min-h-0 w-full max-w-4xl flex-1 flex-col justify-center-safe gap-8 overflow-y-auto p-6 low:gap-4">
        <h2 className="text-balance text-center font-semibold text-4xl leading-tight">
          How would you like your order?
        </h2>
        <div className="grid grid-cols-2 gap-4">
          {TYPES.map(([type, Icon]) => (
            <button
              key={type}
              type="button"
              aria-pressed={chosen === type}
              className={cn(
                'pressable focus-ring flex flex-col items-center justify-center gap-5 rounded-2xl font-semibold text-3xl',
                // The number pad needs the room on a low screen.
                isSigningIn ? 'h-24 portrait:h-56' : 'h-64 low:h-44 portrait:h-96',
                chosen === type ? 'bg-foreground text-background' : 'bg-key hover:bg-key-hover',
              )}
              onClick={() => setChosen(type)}
            >
              {!isSigningIn && <Icon aria-hidden strokeWidth={1.5} className="size-20 low:size-14" />}
              {ORDER_TYPE_NAMES[type]}
            </button>
          ))}
        </div>
        {isSigningIn ? (
          <MemberSignIn
            branchId={branchId}
            onSkip={() => setSigningIn(false)}
            onDone={(member) => onPick(chosen!, member)}
          />
        ) : (
          // Their place is kept free until they can be pressed.
          <div className={cn('grid grid-cols-2 gap-4', !chosen && 'invisible')}>
            <Button variant="outline" className="h-20 text-xl" onClick={() => setSigningIn(true)}>
              Sign in (Loyalty)
            </Button>
            <Button className="h-20 text-xl" onClick={() => onPick(chosen!, null)}>
              Continue as Guest →
            </Button>
          </div>
        )}
      </main>
    </div>
  )
}
