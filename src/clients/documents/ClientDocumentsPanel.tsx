/*
 * Shows a client's documents with their state, and lets somebody open them or upload another. The
 * outer component first settles whether the viewer has the right to them, and mounts the inner
 * one, which does the reading, only if he has. The list and the answer about storage both come
 * from the query cache. The upload form writes to that same cache, which is how a failed upload
 * can switch off the button here.
 */
import { useQuery } from '@tanstack/react-query'
import { MapPin, Upload } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { mayAdminister } from '@/frame/permissions/rightsWatch'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import { counted } from '@/shared/counted'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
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

/** The papers that are kept for a client, for whoever may see them. */
export function ClientDocumentsPanel({ clientId }: { clientId: string }) {
  const { tenantId } = usePortalContext().context
  const { data: rights } = useOwnRights()
  // Until the rights are known, neither the refusal nor the list is right to show. Both hooks
  // stand above this return because hooks must run in the same order at each render.
  if (!rights) return <Waiting />
  // An empty list would tell him that there are none.
  if (!mayAdminister(rights, 'manage_customers', { tenantId })) {
    return (
      <Section title="Documents">
        <p className="text-muted-foreground">
          You may not see clients' documents. They are for people with the right “Manage Customers”.
        </p>
      </Section>
    )
  }
  // A component of its own, so that its queries start only after the check above has passed.
  return <Documents clientId={clientId} />
}

function Documents({ clientId }: { clientId: string }) {
  // The markup looks at the data before the error, so a list that was loaded once stays on the
  // screen when a later refetch fails.
  const { data: documents, error, refetch } = useQuery(documentsOf(clientId))
  // Counts as there until an answer says otherwise, so the warning doesn't flash up while the
  // question is under way. False disables the button and shows the warning.
  const { data: isStorageThere = true } = useQuery(storage)
  const [isUploading, setUploading] = useState(false)
  return (
    <Section
      title="Documents"
      note="Client documents are stored in Google Cloud Storage, Johannesburg (africa-south1). This data does not leave South Africa."
      action={
        <Button size="sm" disabled={!isStorageThere} onClick={() => setUploading(true)}>
          <Upload />
          Upload document
        </Button>
      }
    >
      {!isStorageThere && (
        <Alert variant="warning" className="mb-3">
          Secure document storage is not yet configured. Contact your administrator.
        </Alert>
      )}
      {documents ? (
        <>
          <p className="mb-2">{counted(documents.length, 'document')}</p>
          <DocumentList documents={documents} />
        </>
      ) : error ? (
        <LoadError what="The documents" error={error} onRetry={refetch} />
      ) : (
        <Waiting />
      )}
      <p className="mt-3 text-pretty text-muted-foreground text-xs">
        Uploaded files never leave South Africa. Downloads are single-use links, expire in 5 minutes, and each
        access is logged for POPIA compliance.
      </p>
      <FormDialog open={isUploading} onClose={() => setUploading(false)}>
        <UploadDocumentForm clientId={clientId} />
      </FormDialog>
    </Section>
  )
}

const Waiting = () => <Skeleton className="h-24" />

/**
 * The rows share one mutation, so while one document is being opened the Open buttons of the
 * others are disabled too. A row that isn't in the store is still listed, but its button stays
 * disabled.
 */
function DocumentList({ documents }: { documents: readonly ClientDocument[] }) {
  const { mutate: open, isPending } = useSave(openDocument, {})
  if (documents.length === 0) return <p className="border-y py-3">No documents yet.</p>
  return (
    <ul className="divide-y divide-hairline border-y">
      {documents.map((document) => (
        <li key={document.id} className="flex flex-wrap items-center gap-x-6 gap-y-1 py-2">
          <div className="min-w-0 flex-1 basis-48">
            <p className="wrap-anywhere font-medium">{document.document_name}</p>
            <p className="text-muted-foreground text-xs">{factsOf(document).join(' · ')}</p>
          </div>
          {document.storage_provider === 'gcs' && (
            <Badge variant="outline">
              <MapPin aria-hidden />
              Johannesburg
            </Badge>
          )}
          {document.expires_on && <Expiry expiresOn={document.expires_on} />}
          <Button
            size="sm"
            variant="outline"
            className="ml-auto"
            aria-label={`Open ${document.document_name}`}
            disabled={isPending || !isInStore(document)}
            onClick={() => open(document.id)}
          >
            Open
          </Button>
        </li>
      ))}
    </ul>
  )
}

function Expiry({ expiresOn }: { expiresOn: string }) {
  // The need is undefined for a document that is good for longer than the warning period, so State
  // gets the text alone.
  const { text, needs } = expiryState(expiresOn)
  return <State needs={needs}>{text}</State>
}

/**
 * Collects the small print under a document's name. A missing size gives an empty string, a
 * missing date gives null and a document in the store gives false; the filter drops all three, so
 * no stray dots are left between the facts. A row of 1536 bytes with no dates and another provider
 * reads: its type, "1.5 KB", "kept elsewhere". The cast only tells the compiler what the filter
 * has done.
 */
function factsOf(document: ClientDocument): string[] {
  const { document_type, size_bytes, uploaded_at, issued_on, storage_provider } = document
  return [
    documentTypeLabel(document_type),
    formatFileSize(size_bytes),
    uploaded_at && `uploaded ${day(uploaded_at)}`,
    issued_on && `issued ${day(issued_on)}`,
    storage_provider !== 'gcs' && 'kept elsewhere',
  ].filter((fact) => !!fact) as string[]
}
