import { useQuery } from '@tanstack/react-query'
import type { ComponentType } from 'react'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { tabPath } from '@/frame/tabs/officePage'
import { count, money } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useAddress } from '@/ui/useAddress'
import { ClientDocumentsPanel } from '../documents/ClientDocumentsPanel'
import { documentsOf } from '../documents/clientDocuments'
import { ClientLicenceBadge } from '../identifiers/ExpiryState'
import { PartyIdentifiersPanel } from '../identifiers/PartyIdentifiersPanel'
import { useIdentifierRight } from '../identifiers/useIdentifierRight'
import { ClientStatementsPanel } from '../statements/ClientStatementsPanel'
import { Addresses } from './Addresses'
import { ClientFields } from './ClientFields'
import { Contacts } from './Contacts'
import {
  CLIENT_QUERIES,
  type ClientCard,
  type ClientPanelProps,
  clientSchema,
  clientTypeLabel,
  creditStateLabel,
  readClient,
  saveClient,
  USUAL_TERMS,
} from './clientCards'
import { Notes } from './Notes'

const LIST = { to: tabPath('clients'), label: 'Clients' }
const OVERVIEW = 'overview'

/** What has tables of its own, and is saved apart from the client. */
const PANELS: readonly { key: string; label: string; Panel: ComponentType<ClientPanelProps> }[] = [
  { key: 'contacts', label: 'Contacts', Panel: Contacts },
  { key: 'addresses', label: 'Addresses', Panel: Addresses },
  { key: 'identifiers', label: 'Identifiers', Panel: Identifiers },
  { key: 'activity', label: 'Activity', Panel: Notes },
  { key: 'statements', label: 'Statements', Panel: ClientStatementsPanel },
  { key: 'documents', label: 'Documents', Panel: ClientDocumentsPanel },
]

export function ClientDetail({ tenantId }: { tenantId: string }) {
  return (
    <RecordPage back={LIST} name="client" queryKey={['client_cards', tenantId]} read={readClient}>
      {(client) => client && <OneClient client={client} />}
    </RecordPage>
  )
}

function OneClient({ client }: { client: ClientCard }) {
  const { id, tenant_id, credit_status, client_type, balance, turnover, payment_terms_days } = client
  const { mayManage, isAsking } = useMayManage('manage_customers', tenant_id)
  const seesPapers = useIdentifierRight(tenant_id)
  const [address, setAddress] = useAddress()
  const { data: documents } = useQuery({ ...documentsOf(id), enabled: seesPapers === true })
  const panel = PANELS.find(({ key }) => key === address.get('view'))
  const { control, ...form } = useRecordForm({
    schema: clientSchema,
    record: client,
    save: saveClient,
    refresh: CLIENT_QUERIES,
  })
  const limit = client.credit_limit ?? 0
  return (
    <Tabs
      value={panel?.key ?? OVERVIEW}
      onValueChange={(key) =>
        setAddress((params) => (key === OVERVIEW ? params.delete('view') : params.set('view', key)))
      }
      className="contents"
    >
      <RecordForm
        form={form}
        title={client.name}
        subtitle={client.client_code}
        state={
          <>
            <State>{client.is_active ? clientTypeLabel(client_type) : 'Inactive'}</State>
            <State needs={credit_status === 'hold' ? 'now' : undefined}>
              Credit: {creditStateLabel(credit_status)}
            </State>
            {seesPapers && <ClientLicenceBadge expiry={client.licences} />}
          </>
        }
        readOnly={!(mayManage || isAsking)}
        tabs={
          <div className="grid min-w-0 gap-3">
            <StatRow>
              <StatCard
                label="Balance"
                value={money(balance)}
                sub={balance === null ? 'For who keeps the books' : 'Invoices less payments and credits'}
              />
              <StatCard
                label="Credit limit"
                value={money(limit)}
                sub={limit > 0 && balance !== null ? creditLeft(limit - balance) : 'Agreed with the client'}
              />
              <StatCard
                label="Payment terms"
                value={`${count(payment_terms_days ?? USUAL_TERMS)} days`}
                sub="From the invoice’s date"
              />
              <StatCard label="Lifetime value" value={money(turnover)} sub="Invoiced less credited" />
              <StatCard
                label="Documents"
                value={documents ? count(documents.length) : '—'}
                sub={seesPapers === false ? 'For who keeps clients' : 'Kept for this client'}
              />
            </StatRow>
            <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
              {[{ key: OVERVIEW, label: 'Overview' }, ...PANELS].map(({ key, label }) => (
                <TabsTrigger key={key} value={key}>
                  {label}
                </TabsTrigger>
              ))}
            </TabsList>
          </div>
        }
        instead={
          panel && (
            <TabsContent value={panel.key}>
              <panel.Panel clientId={id} tenantId={tenant_id} client={client} />
            </TabsContent>
          )
        }
      >
        <h2 className="font-semibold">Key fields</h2>
        <ClientFields control={control} stored={client} withCredit />
      </RecordForm>
    </Tabs>
  )
}

const creditLeft = (left: number) => (left < 0 ? `${money(-left)} beyond it` : `${money(left)} left`)

function Identifiers({ clientId, tenantId }: ClientPanelProps) {
  return (
    <PartyIdentifiersPanel
      tenantId={tenantId}
      partyType="client"
      partyId={clientId}
      title="Client identifiers"
      description="Regulated IDs held by this client (SA ID, licences, competency, etc.)"
    />
  )
}
