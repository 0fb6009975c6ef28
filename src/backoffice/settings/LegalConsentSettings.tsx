import { useQuery } from '@tanstack/react-query'
import { ExternalLink } from 'lucide-react'
import type { ReactNode } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import {
  type Acceptance,
  browserNameFromUserAgent,
  documentOf,
  readLegalConsents,
  shortenHash,
  withdrawMarketingConsent,
} from './legalConsents'

export default function LegalConsentSettings() {
  const userId = useAuth().user?.id
  return userId ? <ConsentsOf userId={userId} /> : null
}

function ConsentsOf({ userId }: { userId: string }) {
  const { data, error, refetch } = useQuery({
    queryKey: ['legal_acceptances', userId],
    queryFn: () => readLegalConsents(userId),
  })
  const withdrawal = useSave(withdrawMarketingConsent, {
    success: {
      title: 'Marketing consent withdrawn',
      description: 'You will no longer receive promotional emails.',
    },
    refresh: ['legal_acceptances', 'profiles'],
  })
  if (error && !data) return <LoadError what="Your consents" error={error} onRetry={refetch} />
  return (
    <>
      <PageHeader title="Legal & Consent" />
      <Alert title="Your legal acceptance history">
        <p>
          In line with the Electronic Communications and Transactions Act (s11–s14) and POPIA (s11, s17), we
          keep a permanent, tamper-evident record of every legal document you accept, including the exact
          version, a cryptographic hash of the document text, and the IP address and device used.
        </p>
      </Alert>
      {data ? (
        <Summary {...data.profile}>
          <Button
            variant="outline"
            size="sm"
            disabled={withdrawal.isPending}
            onClick={() => withdrawal.mutate(userId)}
          >
            Withdraw
          </Button>
        </Summary>
      ) : (
        <Skeleton className="h-28" />
      )}
      <Section title="Acceptance audit log" note="Every acceptance and withdrawal recorded for your account.">
        <DataTable
          label="Acceptance audit log"
          rows={data?.acceptances}
          columns={COLUMNS}
          empty={{ title: 'No acceptance records found.' }}
        />
      </Section>
    </>
  )
}

type Profile = Awaited<ReturnType<typeof readLegalConsents>>['profile']

/** The children withdraw the consent to marketing. */
function Summary({ children, ...profile }: Profile & { children: ReactNode }) {
  const { terms, popia } = ACCEPTED_DOCUMENTS
  return (
    <div className="grid gap-4 md:grid-cols-3">
      <LegalSummaryCard
        title="Terms & Conditions"
        version={profile.terms_version}
        when={profile.terms_accepted_at}
        // Invited people have accepted nothing.
        accepted={profile.terms_accepted_at !== null}
        link={terms.path}
      />
      <LegalSummaryCard
        title="POPIA Privacy"
        version={profile.popia_version}
        when={profile.popia_accepted_at}
        accepted={profile.popia_accepted_at !== null}
        link={popia.path}
      />
      <LegalSummaryCard
        title="Marketing"
        version={profile.marketing_consent_version}
        when={profile.marketing_consent_at}
        accepted={profile.marketing_consent}
        action={profile.marketing_consent && children}
      />
    </div>
  )
}

interface LegalSummaryCardProps {
  title: string
  version: string | null
  when: string | null
  accepted: boolean
  link?: string
  action?: ReactNode
}

function LegalSummaryCard({ title, version, when, accepted, link, action }: LegalSummaryCardProps) {
  return (
    <section className="grid content-start gap-1 rounded-lg border p-4">
      <div className="flex items-baseline justify-between gap-4">
        <h2 className="font-semibold">{title}</h2>
        <State>{accepted ? 'Accepted' : 'Not accepted'}</State>
      </div>
      <p className="text-muted-foreground">Version: {version ?? '—'}</p>
      <p className="text-muted-foreground">When: {dateTime(when)}</p>
      <div className="mt-1 flex min-h-control-sm items-center justify-between">
        {link && <DocumentLink to={link}>View document</DocumentLink>}
        <span className="ml-auto">{action}</span>
      </div>
    </section>
  )
}

const DocumentLink = ({ to, children }: { to: string; children: ReactNode }) => (
  <a
    href={to}
    target="_blank"
    rel="noreferrer"
    className="touch-area focus-ring inline-flex items-center gap-1.5 rounded-sm text-primary underline-offset-4 hover:underline"
  >
    {children} <ExternalLink aria-hidden className="size-3.5" />
  </a>
)

const COLUMNS: DataColumn<Acceptance>[] = [
  {
    key: 'document_type',
    header: 'Document',
    cell: ({ document_type }) => {
      const { name, path } = documentOf(document_type)
      return path ? <DocumentLink to={path}>{name}</DocumentLink> : name
    },
  },
  { key: 'document_version', header: 'Version', width: 90 },
  { key: 'accepted_at', header: 'When', width: 160, cell: ({ accepted_at }) => dateTime(accepted_at) },
  {
    key: 'ip_address',
    header: 'IP',
    width: 120,
    hideOnPhone: true,
    cell: ({ ip_address }) => ip_address ?? '—',
  },
  {
    key: 'user_agent',
    header: 'Browser',
    width: 90,
    hideOnPhone: true,
    cell: ({ user_agent }) => browserNameFromUserAgent(user_agent),
  },
  {
    key: 'document_hash',
    header: 'Hash',
    width: 200,
    hideOnPhone: true,
    cell: ({ document_hash }) => <span title={document_hash ?? undefined}>{shortenHash(document_hash)}</span>,
  },
  {
    key: 'withdrawn_at',
    header: 'Status',
    width: 230,
    cell: ({ withdrawn_at }) => (withdrawn_at ? `Withdrawn ${dateTime(withdrawn_at)}` : 'Active'),
  },
]
