import { useQuery } from '@tanstack/react-query'
import { Upload } from 'lucide-react'
import { useMemo, useState } from 'react'
import { mayAdminister } from '@/backoffice/permissions/rightsWatch'
import { useOwnRights } from '@/backoffice/permissions/useOwnRights'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { counted } from '@/shared/counted'
import { day } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { Section } from '@/ui/Section'
import { State } from '@/ui/State'
import {
  type ClientDocument,
  documentsOf,
  documentTypeLabel,
  expiryState,
  formatFileSize,
  isInStore,
  openDocument,
  storage,
} from './clientDocuments'
import { UploadDocumentForm } from './UploadDocumentForm'

const COLUMNS: DataColumn<ClientDocument>[] = [
  { key: 'document_name', header: 'Document', cell: ({ document_name }) => document_name || '—' },
  {
    key: 'document_type',
    header: 'Type',
    width: 180,
    hideOnPhone: true,
    value: ({ document_type }) => documentTypeLabel(document_type),
  },
  {
    key: 'size_bytes',
    header: 'Size',
    width: 90,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ size_bytes }) => formatFileSize(size_bytes),
  },
  {
    key: 'issued_on',
    header: 'Issued',
    width: 110,
    hideOnPhone: 'entirely',
    cell: ({ issued_on }) => day(issued_on),
  },
  {
    key: 'uploaded_at',
    header: 'Uploaded',
    width: 110,
    hideOnPhone: 'entirely',
    cell: ({ uploaded_at }) => day(uploaded_at),
  },
  {
    key: 'storage_provider',
    header: 'Stored in',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ storage_provider }) => (storage_provider === 'gcs' ? 'Johannesburg' : 'Elsewhere'),
  },
  {
    key: 'expires_on',
    header: 'Expiry',
    width: 170,
    cell: ({ expires_on }) => expires_on && <Expiry expiresOn={expires_on} />,
  },
]

function Expiry({ expiresOn }: { expiresOn: string }) {
  const { text, needs } = expiryState(expiresOn)
  return <State needs={needs}>{text}</State>
}

/** The papers that are kept for a client, for whoever may see them. */
export function ClientDocumentsPanel({ clientId }: { clientId: string }) {
  const { tenantId } = usePortalContext().context
  const { data: rights } = useOwnRights()
  const isKeeper = rights && mayAdminister(rights, 'manage_customers', { tenantId })
  if (isKeeper === false) {
    return (
      <Section title="Documents">
        <p className="text-muted-foreground">
          Clients' documents are shown to people with the right “Manage Customers” only.
        </p>
      </Section>
    )
  }
  return isKeeper && <Documents clientId={clientId} />
}

function Documents({ clientId }: { clientId: string }) {
  const { data, error, refetch } = useQuery(documentsOf(clientId))
  const { data: isStorageThere = true } = useQuery(storage)
  const [isUploading, setUploading] = useState(false)
  const { mutate: open, isPending } = useSave(openDocument, {})
  const columns = useMemo(
    (): DataColumn<ClientDocument>[] => [
      ...COLUMNS,
      {
        key: 'open',
        header: 'Open',
        width: 80,
        sortable: false,
        cell: (document) => (
          <Button
            size="sm"
            variant="outline"
            aria-label={`Open ${document.document_name}`}
            disabled={isPending || !isInStore(document)}
            onClick={() => open(document.id)}
          >
            Open
          </Button>
        ),
      },
    ],
    [open, isPending],
  )
  return (
    <Section
      title="Documents"
      note="Client documents are stored in Google Cloud Storage, Johannesburg (africa-south1). This data does not leave South Africa."
    >
      {!isStorageThere && (
        <Alert variant="warning" className="mb-3">
          Secure document storage is not yet configured. Contact your administrator.
        </Alert>
      )}
      <DataTable
        label="Documents"
        name="documents"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={columns}
        file={false}
        toolbar={
          <>
            <span className="mr-auto text-muted-foreground">{data && counted(data.length, 'document')}</span>
            <Button size="sm" disabled={!isStorageThere} onClick={() => setUploading(true)}>
              <Upload />
              Upload document
            </Button>
          </>
        }
        empty={{ title: 'No documents yet.' }}
      />
      <p className="mt-2 text-muted-foreground text-xs">
        Uploaded files never leave South Africa. Downloads are single-use links, expire in 5 minutes, and each
        access is logged for POPIA compliance.
      </p>
      <FormDialog open={isUploading} onClose={() => setUploading(false)}>
        <UploadDocumentForm clientId={clientId} />
      </FormDialog>
    </Section>
  )
}
