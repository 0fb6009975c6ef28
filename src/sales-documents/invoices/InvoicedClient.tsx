import { useQuery } from '@tanstack/react-query'
import { clientAccount } from '@/finance/debtors/clientAccount'
import { money } from '@/shared/officeText'
import { State } from '@/ui/figures/State'
import { Facts } from '@/ui/page/Facts'
import type { Client } from '../clients/clients'

/** Who is billed, and whether his credit allows it. */
export function InvoicedClient({ client, total }: { client: Client | undefined; total: number }) {
  if (!client) {
    return (
      <aside className="text-muted-foreground">
        Select a client to see their details, terms, and credit status here.
      </aside>
    )
  }
  const { client_code, client_type, credit_status, is_on_hold, hold_reason, payment_terms_days } = client
  const details = [
    client.email,
    client.phone,
    client.vat_number && `VAT ${client.vat_number}`,
    client.registration_number && `Reg ${client.registration_number}`,
    client.address,
  ]
  return (
    <aside className="grid min-w-0 grid-cols-1 content-start gap-4">
      <div>
        <h3 className="font-semibold">{client.name}</h3>
        <p className="text-muted-foreground">
          {[client_code || '—', client_type].filter(Boolean).join(' · ')}
        </p>
        {is_on_hold && <State needs="now">On hold{hold_reason && `: ${hold_reason}`}</State>}
        {credit_status === 'watch' && <State needs="soon">Credit: watch</State>}
        {payment_terms_days !== null && <p>Terms: {payment_terms_days}d</p>}
      </div>
      <CreditExposure client={client} total={total} />
      <div className="text-muted-foreground">
        {details.filter(Boolean).map((line) => (
          <p key={line} className="wrap-anywhere whitespace-pre-line">
            {line}
          </p>
        ))}
      </div>
    </aside>
  )
}

function CreditExposure({ client, total }: { client: Client; total: number }) {
  const { data: account } = useQuery(clientAccount(client.id))
  const limit = Number(client.credit_limit ?? 0)
  const outstanding = Math.max(0, account?.outstanding ?? 0)
  // Until it is known what he owes, nobody is told that he may have all of it.
  const available = account && Math.max(0, limit - outstanding)
  const after = limit - outstanding - total
  const exceeds = account !== undefined && limit > 0 && after < 0
  const share = (amount: number) => `${Math.min(100, Math.max(0, (amount / limit) * 100))}%`
  return (
    <section>
      <h3 className="font-semibold">Credit</h3>
      <Facts
        facts={[
          { label: 'Limit', value: money(limit) },
          { label: 'Outstanding', value: money(account && outstanding) },
          { label: 'Available', value: money(available) },
          ...(total > 0
            ? [
                { label: 'This invoice', value: money(total) },
                {
                  label: 'After this invoice',
                  value: (
                    <span className={exceeds ? 'text-destructive' : undefined}>
                      {money(account && after)}
                    </span>
                  ),
                },
              ]
            : []),
        ]}
      />
      {account && limit > 0 && (
        <div aria-hidden className="relative mt-2 h-2 overflow-hidden rounded-full bg-secondary">
          <div
            className={`absolute inset-y-0 left-0 ${exceeds ? 'bg-destructive/40' : 'bg-foreground/20'}`}
            style={{ width: share(outstanding + total) }}
          />
          <div className="absolute inset-y-0 left-0 bg-foreground/60" style={{ width: share(outstanding) }} />
        </div>
      )}
      {exceeds && <p className="mt-1 text-destructive">Exceeds credit limit by {money(Math.abs(after))}</p>}
    </section>
  )
}
