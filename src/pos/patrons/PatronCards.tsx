import type { ComponentProps, ReactNode } from 'react'
import { TierBadge } from '@/patrons/loyalty/TierBadge'
import type { SelectedPatron } from '@/sale/saleSnapshot'
import { money } from '@/shared/officeText'
import { Badge } from '@/ui/figures/Badge'

interface PatronCardProps extends Omit<ComponentProps<'button'>, 'name'> {
  patron: SelectedPatron
  badges: ReactNode
  /** At the right end. */
  figure: ReactNode
}

/** Acts when the finger is lifted: these lists are scrolled by finger. */
function PatronCard({ patron, badges, figure, ...props }: PatronCardProps) {
  const ways = [patron.phone_number, patron.email].filter(Boolean)
  return (
    <button
      type="button"
      className="pressable focus-ring flex min-h-18 w-full items-center gap-4 rounded-md bg-key px-4 py-2 text-left hover:bg-key-hover"
      {...props}
    >
      <span className="grid min-w-0 flex-1 gap-0.5">
        <span className="flex flex-wrap items-center gap-x-2 gap-y-1 font-semibold text-lg leading-6">
          {patron.name}
          {badges}
        </span>
        <span className="truncate text-muted-foreground text-sm">{ways.join(' · ')}</span>
      </span>
      <span className="grid shrink-0 justify-items-end text-muted-foreground text-xs tabular-nums">
        {figure}
      </span>
    </button>
  )
}

/** Not as the browser writes days: in American order 12/11 is another day. */
const DAY = new Intl.DateTimeFormat('en-ZA')

const FIGURE = 'font-bold text-foreground text-xl leading-6'

export function MemberCard({ member, onClick }: { member: SelectedPatron; onClick: () => void }) {
  return (
    <PatronCard
      patron={member}
      onClick={onClick}
      badges={member.tier && <TierBadge tier={member.tier} />}
      figure={
        <>
          <span className={FIGURE}>{member.loyalty_points ?? 0}</span>
          points
          {member.last_visit && <span>Last visit: {DAY.format(new Date(member.last_visit))}</span>}
        </>
      }
    />
  )
}

export function ClientCard({ client, onClick }: { client: SelectedPatron; onClick: () => void }) {
  return (
    <PatronCard
      patron={client}
      onClick={onClick}
      badges={
        <>
          {client.client_code && <Badge variant="outline">{client.client_code}</Badge>}
          {client.is_on_hold && <Badge variant="destructive">On hold</Badge>}
        </>
      }
      figure={
        <>
          Credit limit
          <span className={FIGURE}>{money(client.credit_limit)}</span>
        </>
      }
    />
  )
}
