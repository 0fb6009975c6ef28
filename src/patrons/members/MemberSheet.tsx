/*
 * Opens one member's whole record in a side sheet: wallet, consents, purchases, orders, timeline
 * and deletion requests. MemberSheet fetches everything in a single patron_360 request, and
 * MemberContent shares the reply out among the sections. Which member is open is the caller's
 * state, while the only state kept here is whether the top-up dialog is open. Amounts arrive in
 * cents and pass through one helper on their way to the screen.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { count, dateTime, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Badge } from '@/ui/figures/Badge'
import { Dialog, DialogBody, DialogDescription, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { SheetContent } from '@/ui/layers/Sheet'
import { Alert } from '@/ui/page/Alert'
import { FactRow } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { type CentreReply, centreKey, invokeAppOperations } from '../app/appOperations'
import { MemberTimeline } from './MemberTimeline'
import { ordersOf } from './memberOrders'
import { SettlementVouchers } from './SettlementVouchers'
import { TopUpDialog } from './TopUpDialog'

export type MemberRecord = CentreReply<'patron_360'>

interface MemberSheetProps {
  customerId: string
  /** The member who is open. */
  patronId: string | null
  /**
   * Must set patronId to null, since the sheet stays open for as long as there is an id.
   */
  onClose: () => void
}

export function MemberSheet({ customerId, patronId, onClose }: MemberSheetProps) {
  // The member's id is part of the key, so each member has an own cache entry and one member's
  // data is not shown under another's id. An error takes the place of the content only while there
  // is no data: if a later reading fails, the record already loaded stays on screen.
  const { data, error, refetch } = useQuery({
    queryKey: centreKey('patron_360', customerId, patronId),
    // The assertion holds because enabled keeps the query from running while patronId is null.
    queryFn: () => invokeAppOperations('patron_360', customerId, { patronId: patronId! }),
    enabled: patronId !== null,
    // Each reading is on record as a look at this member.
    refetchOnWindowFocus: false,
  })
  // Undefined both without a profile and while loading. The description therefore tests data and
  // profile first, and the dash is left for a profile that has no code.
  const code = data?.profile?.member_code
  // onOpenChange reports opening as well as closing, and isOpen || onClose() calls the parent on
  // closing alone.
  return (
    <Dialog open={patronId !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <SheetContent className="sm:max-w-4xl">
        <DialogHeader>
          <DialogTitle>{data?.patron.name || 'Member history'}</DialogTitle>
          <DialogDescription>
            {data && (data.profile ? `Member code ${code ?? '—'}` : 'No mobile app profile')}
            {data && ' · all monetary rows are read from the immutable ledger and order records.'}
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          {error && !data && <LoadError what="This member" error={error} onRetry={refetch} />}
          {!error && !data && <PageSkeleton />}
          {/* What was typed for one member must not stand in the dialogs of the next. */}
          {data && <MemberContent key={patronId} customerId={customerId} member={data} />}
        </DialogBody>
      </SheetContent>
    </Dialog>
  )
}

/**
 * The reply counts in cents and money expects whole units: 12345 becomes money(123.45).
 */
const cents = (amount: number) => money(amount / 100)

/**
 * Expects a loaded record. MemberSheet mounts it anew for each member, which also closes a top-up
 * dialog left open for the one before.
 */
function MemberContent({ customerId, member }: { customerId: string; member: MemberRecord }) {
  // profile is null for a member who does not use the app. Such a member has no active status, so
  // the top-up button is disabled with an explanation, and the dialog, which needs the profile's
  // id, is not rendered. mayMoveMoney hides the button altogether and also governs the settlement
  // vouchers.
  const { patron, profile, wallet, purchases, tickets, mayMoveMoney } = member
  const { summary } = purchases
  // Loading here means putting money into the wallet: this is true while the top-up dialog is open
  // and has nothing to do with fetching data.
  const [isLoading, setLoading] = useState(false)
  // Deletion requests come first, above the wallet that they may require to be settled. In the
  // note on purchases, a missing first or last order date is filtered out together with its
  // separator, so a member without orders sees just the two counts.
  return (
    <div className="grid gap-7">
      <Deletions customerId={customerId} member={member} />
      <div className="grid gap-3">
        <FactRow
          facts={[
            { label: 'Posted wallet', value: cents(wallet.postedBalanceCents) },
            { label: 'Available', value: cents(wallet.availableBalanceCents) },
            { label: 'Loyalty points', value: count(patron.loyalty_points) },
            { label: 'Open tickets', value: tickets.filter(({ status }) => status === 'open').length },
          ]}
        />
        {mayMoveMoney && (
          <div className="flex flex-wrap items-center gap-3">
            <Button
              variant="outline"
              disabled={profile?.status !== 'active'}
              onClick={() => setLoading(true)}
            >
              Top up wallet
            </Button>
            {profile?.status !== 'active' && (
              <p className="text-muted-foreground">
                {profile ? `This app profile is ${profile.status}` : 'Member has no mobile app profile'} — a
                wallet cannot be credited.
              </p>
            )}
          </div>
        )}
      </div>
      <Consents consents={member.consents} />
      <Section
        title="Purchases"
        note={[
          `${count(summary.appOrders)} app orders`,
          `${count(summary.inStoreSales)} in-store sales`,
          summary.firstOrderAt && `first ${dateTime(summary.firstOrderAt)}`,
          summary.lastOrderAt && `last ${dateTime(summary.lastOrderAt)}`,
        ]
          .filter(Boolean)
          .join(' · ')}
      >
        <FactRow
          facts={[
            { label: 'Orders', value: count(summary.totalOrders) },
            { label: 'Lifetime spend', value: cents(summary.totalSpendCents) },
            { label: 'Avg order', value: cents(summary.averageOrderCents) },
            { label: 'Items bought', value: count(summary.totalItemsBought) },
          ]}
        />
      </Section>
      <TopItems items={purchases.topItems} />
      <Orders orders={member.orders} />
      <MemberTimeline customerId={customerId} member={member} />
      {profile && (
        <TopUpDialog
          open={isLoading}
          onClose={() => setLoading(false)}
          customerId={customerId}
          profileId={profile.id}
          name={patron.name}
        />
      )}
    </div>
  )
}

/** After the deletion too: a link may have been lost, and a refund may bring money back to the wallet. */
function Deletions({ customerId, member }: { customerId: string; member: MemberRecord }) {
  // Cancelled requests are dropped, and the rest are told apart further down: the alert is for
  // pending ones only, while the vouchers may appear under any remaining status.
  return member.deletionRequests
    .filter(({ status }) => status !== 'cancelled')
    .map((request) => {
      // The request is also kept whole, because SettlementVouchers takes all of it.
      const { id, status, requested_at, estimated_completion_at, requires_wallet_resolution } = request
      // Vouchers need the right to move money and, besides that, either a balance to be settled or
      // vouchers that exist already. A completed request with hasVouchers therefore still shows
      // them, even when requires_wallet_resolution is false.
      return (
        <div key={id} className="grid gap-4">
          {status === 'pending' && (
            <Alert variant="destructive" title={`Account deletion requested — ${status}`}>
              Requested {dateTime(requested_at)} · complete by {day(estimated_completion_at)}
              {requires_wallet_resolution
                ? ` · wallet balance ${cents(request.wallet_balance_cents)} must be settled before completion (never forfeited)`
                : ' · no wallet balance outstanding'}
              . Sessions revoked; the member cannot place new orders.
            </Alert>
          )}
          {member.mayMoveMoney && (requires_wallet_resolution || request.hasVouchers) && (
            <SettlementVouchers customerId={customerId} request={request} />
          )}
        </div>
      )
    })
}

function Consents({ consents }: Pick<MemberRecord, 'consents'>) {
  // The list holds events, so one type may occur several times. The Set leaves one badge for each,
  // in the order in which the types first appear.
  const types = [...new Set(consents.map(({ consent_type }) => consent_type))]
  return (
    <Section title="Consent state">
      <div className="flex flex-wrap gap-2">
        {types.map((type) => {
          // find takes the first event of the type, so the badge gives the present state only if
          // the list has the newest first. Every type was drawn from this same list, so there is
          // always a match.
          const isGranted = consents.find(({ consent_type }) => consent_type === type)!.granted
          return (
            <Badge key={type} variant={isGranted ? 'default' : 'secondary'}>
              {type.replaceAll('_', ' ')}: {isGranted ? 'granted' : 'withdrawn'}
            </Badge>
          )
        })}
        {types.length === 0 && <p className="text-muted-foreground">No consent events recorded.</p>}
      </div>
    </Section>
  )
}

function TopItems({ items }: { items: MemberRecord['purchases']['topItems'] }) {
  // Rows are keyed by the item's name, which relies on each name coming only once in the list.
  return (
    <Section title="Top items ordered">
      {items.length === 0 ? (
        <p className="text-muted-foreground">No purchased items recorded yet.</p>
      ) : (
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Item</TableHead>
              <TableHead numeric>Qty</TableHead>
              <TableHead numeric>Spend</TableHead>
              <TableHead>Last ordered</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {items.map(({ name, quantity, spendCents, lastOrderedAt }) => (
              <TableRow key={name}>
                <TableCell>{name}</TableCell>
                <TableCell numeric>{count(quantity)}</TableCell>
                <TableCell numeric>{cents(spendCents)}</TableCell>
                <TableCell>{dateTime(lastOrderedAt)}</TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      )}
    </Section>
  )
}

function Orders({ orders }: Pick<MemberRecord, 'orders'>) {
  // ordersOf makes one list out of the orders in the reply, each with its title, time, amount in
  // cents and line items, so that the markup below needs no separate cases.
  const merged = ordersOf(orders)
  // An order without a detail shows its time alone, with no separator left over, and one without
  // line items says so instead of showing an empty list. A long history scrolls within its own box
  // and does not push the timeline far down.
  return (
    <Section title="Orders & what was ordered">
      {merged.length === 0 && <p className="text-muted-foreground">No orders recorded.</p>}
      <ul className="max-h-96 divide-y divide-hairline overflow-y-auto">
        {merged.map(({ id, title, detail, at, amountCents, items }) => (
          <li key={id} className="grid gap-1 py-2">
            <div className="flex justify-between gap-4">
              <span className="font-medium">{title}</span>
              <span className="tabular-nums">{cents(amountCents)}</span>
            </div>
            <p className="text-muted-foreground text-xs">
              {[dateTime(at), detail].filter(Boolean).join(' · ')}
            </p>
            {items.length === 0 ? (
              <p className="text-muted-foreground">No line items stored for this order.</p>
            ) : (
              <ul>
                {items.map((item) => (
                  <li key={item.id} className="flex justify-between gap-4 text-muted-foreground">
                    <span>
                      {item.quantity}× {item.name}
                    </span>
                    <span className="tabular-nums">{cents(item.amountCents)}</span>
                  </li>
                ))}
              </ul>
            )}
          </li>
        ))}
      </ul>
    </Section>
  )
}
