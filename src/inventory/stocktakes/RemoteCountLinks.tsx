/*
 * Makes links by which others can count remotely, and lists those made for this stocktake, with a
 * way to revoke them. A new link is kept in state and handed over in a panel of its own, while the
 * list comes from a query. Making and revoking both refresh that query, so the list follows
 * without being changed by hand. The form doesn't wait for the list and works even if that fails
 * to load.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import {
  type CountLink,
  countLinksQuery,
  createCountLink,
  linkStatus,
  type NewCountLink,
  revokeCountLink,
} from './countLinks'
import { HandOverLink } from './HandOverLink'
import type { Stocktake } from './stocktakes'

/**
 * Shared by making and revoking, so that both refresh the same data. It has to match the key under
 * which the links are queried, or the list would stay as it was after a change.
 */
const LINKS = ['stocktake_count_links']

/** People without an account count on their own phones, by a link that shows them nothing but what to count. */
export function RemoteCountLinks({ stocktake }: { stocktake: Stocktake }) {
  const { user } = useAuth()
  // An error and missing data are told apart below: the placeholder shows only while there is
  // neither, and "No links yet" only for a list that has arrived empty.
  const { data: links, error, refetch } = useQuery(countLinksQuery(stocktake.id))
  const [recipient, setRecipient] = useState('')
  const [contact, setContact] = useState('')
  // On unless the user turns it off. Unlike the name and contact it isn't reset after a link is
  // made, so the choice holds for the next one.
  const [withPin, setWithPin] = useState(true)
  // The link just made, shown until the user is done with it or makes another. The panel is keyed
  // by the link's id, so a second link gets a fresh panel and takes over no state from the first.
  const [made, setMade] = useState<NewCountLink | null>(null)
  // Reads the fields as they are when the button is pressed. The button needs a name that isn't
  // blank, while the contact may stay empty.
  const making = useSave(() => createCountLink(stocktake, user?.id, { recipient, contact, withPin }), {
    failure: 'Could not create link',
    refresh: LINKS,
    // The fields are cleared only here, after success. If making the link fails, what was typed is
    // still there for another try.
    onSaved(link) {
      setMade(link)
      setRecipient('')
      setContact('')
    },
  })
  return (
    <div className="grid items-start gap-4 lg:grid-cols-2">
      <div className="grid gap-4">
        <Section
          title="Send a remote count link"
          note="The person receiving this link will only see product names and count boxes — never system quantity, prices or any other tenant data. The link expires in 48 hours."
        >
          <div className="grid gap-4">
            <Field label="Recipient name (for audit)">
              {(aria) => (
                <Input
                  {...aria}
                  placeholder="e.g. Lerato, weekend helper"
                  value={recipient}
                  onValueChange={setRecipient}
                />
              )}
            </Field>
            <Field label="Contact (optional — phone or email)">
              {(aria) => (
                <Input
                  {...aria}
                  placeholder="+27 82 123 4567 or lerato@example.co.za"
                  value={contact}
                  onValueChange={setContact}
                />
              )}
            </Field>
            <Field inline label="Also generate a 4-digit PIN (send it separately for extra safety)">
              {(aria) => (
                <Checkbox {...aria} checked={withPin} onCheckedChange={(next) => setWithPin(next === true)} />
              )}
            </Field>
            <Button
              className="justify-self-start"
              disabled={making.isPending || !recipient.trim()}
              onClick={() => making.mutate()}
            >
              Generate link
            </Button>
          </div>
        </Section>
        {made && (
          <HandOverLink key={made.id} stocktake={stocktake} link={made} onDone={() => setMade(null)} />
        )}
      </div>
      <Section title="Active & past links">
        {error && <LoadError what="The links" error={error} onRetry={refetch} />}
        {!error && !links && <Skeleton className="h-24" />}
        {links?.length === 0 && <p className="text-muted-foreground">No links yet.</p>}
        <ul className="divide-y divide-hairline">
          {links?.map((link) => (
            <LinkRow key={link.id} link={link} />
          ))}
        </ul>
      </Section>
    </div>
  )
}

/**
 * Each row has its own mutation, so revoking one link disables only that row's button and leaves
 * the others usable.
 */
function LinkRow({ link }: { link: CountLink }) {
  // Contact and last use may be missing and are then left out of the line of details, separator
  // included. The PIN has a badge only where the link has one.
  const { recipient_name, recipient_contact, pin, expires_at, last_used_at } = link
  // Worked out from the link on each render. It also decides on the button: only 'active' and 'in
  // use' can be revoked, and links in any other state stay in the list as a record.
  const status = linkStatus(link)
  const revoking = useSave(() => revokeCountLink(link.id), {
    success: 'Link revoked',
    failure: 'Revoke failed',
    refresh: LINKS,
  })
  return (
    <li className="flex flex-wrap items-center gap-x-4 gap-y-1 py-2">
      <div className="min-w-0 grow basis-56">
        <p className="wrap-anywhere font-medium">{recipient_name || 'Unnamed'}</p>
        <p className="wrap-anywhere text-muted-foreground text-xs">
          {[
            recipient_contact,
            `Expires ${dateTime(expires_at)}`,
            last_used_at && `Last used ${dateTime(last_used_at)}`,
          ]
            .filter(Boolean)
            .join(' · ')}
        </p>
      </div>
      {pin && <Badge variant="secondary">{`PIN ${pin}`}</Badge>}
      <State>{status}</State>
      {(status === 'active' || status === 'in use') && (
        <Button size="sm" variant="outline" disabled={revoking.isPending} onClick={() => revoking.mutate()}>
          Revoke
        </Button>
      )}
    </li>
  )
}
