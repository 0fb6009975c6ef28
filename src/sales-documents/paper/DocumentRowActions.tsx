import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { Menu, MenuContent, MenuLabel, MenuSeparator, MenuTrigger } from '@/ui/layers/Menu'
import { type MenuAction, type MenuActions, MenuItems } from '@/ui/layers/menuActions'
import { useSave } from '@/ui/record/useSave'
import { type A4Document, DOCUMENT_TITLES } from './a4Document'
import { deleteDraft, possibleSteps, type RowDocument } from './documentActions'
import { MailDocumentDialog } from './MailDocumentDialog'
import { VoidDocumentDialog } from './VoidDocumentDialog'

export interface DocumentRowActionsProps extends RowDocument {
  /** The address to which it would be mailed. */
  buyerEmail?: string | null
  /** The first words of the queries that show it. */
  refresh: readonly string[]
  /** What becomes of it next, where the row has no room for buttons. */
  next?: MenuActions
  onView?: () => void
  onDuplicate?: () => void
  onConvert?: () => void
  convertLabel?: string
  onCreditNote?: () => void
  /** `buildTaxInvoiceDoc` and the like. It can be mailed with this. */
  buildA4Doc?: (id: string) => Promise<A4Document>
  /** `printTaxInvoice` and the like. */
  onPrint?: (id: string) => Promise<void>
}

/** The menu at the end of a document's row. Each entry is there when the page gives what it does. */
export function DocumentRowActions(props: DocumentRowActionsProps) {
  const { docType, docId, docNumber, tenantId, refresh, onView, onPrint, buildA4Doc } = props
  const [dialog, setDialog] = useState<'mail' | 'void' | null>(null)
  const { mayManage } = useMayManage('manage_finance', tenantId)
  const name = `${DOCUMENT_TITLES[docType]} ${docNumber ?? ''}`.trim()
  const steps = possibleSteps(props)
  const printing = useSave((print: () => Promise<void>) => print(), { failure: 'Print failed' })
  const deletion = useSave(() => deleteDraft(props), {
    success: `${name} deleted`,
    failure: 'Failed to delete',
    refresh,
  })

  async function askToDelete() {
    const question = {
      title: `Delete ${name}?`,
      consequence:
        'This permanently removes the draft. Only drafts (never posted or reserved) can be deleted. Posted documents must be voided instead.',
      action: 'Delete',
      destructive: true,
    }
    if (await confirm(question)) deletion.mutate()
  }

  const actions: MenuActions = [
    ...(props.next ?? []),
    onView && { label: 'View', onSelect: onView },
    onPrint && { label: 'Print (A4)', onSelect: () => printing.mutate(() => onPrint(docId)) },
    buildA4Doc && !props.isTillSale && { label: 'Email…', onSelect: () => setDialog('mail') },
    props.onDuplicate && { label: 'Duplicate', onSelect: props.onDuplicate },
    props.onConvert && { label: props.convertLabel ?? 'Convert', onSelect: props.onConvert },
    props.onCreditNote && { label: 'Create credit note', onSelect: props.onCreditNote },
    steps.delete && { label: 'Delete draft…', onSelect: askToDelete, destructive: true },
    // A quote holds neither goods nor money.
    steps.void &&
      (mayManage || docType === 'quote') && {
        label: 'Void…',
        onSelect: () => setDialog('void'),
        destructive: true,
      },
  ]
  const offered = actions.filter((action): action is MenuAction => Boolean(action))
  if (offered.length === 0) return null
  const close = () => setDialog(null)
  return (
    // The row opens the document when it is clicked.
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks to itself
    // biome-ignore lint/a11y/useKeyWithClickEvents: and so does each button in it for keys
    <span onClick={(event) => event.stopPropagation()}>
      <Menu>
        <MenuTrigger asChild>
          <Button variant="ghost" size="icon" title="Actions" aria-label={`Actions for ${name}`}>
            <Ellipsis />
          </Button>
        </MenuTrigger>
        <MenuContent align="end">
          <MenuLabel>{DOCUMENT_TITLES[docType]}</MenuLabel>
          <MenuSeparator />
          <MenuItems actions={offered} />
        </MenuContent>
      </Menu>
      {buildA4Doc && (
        <MailDocumentDialog
          open={dialog === 'mail'}
          onClose={close}
          name={name}
          to={props.buyerEmail}
          docId={docId}
          buildA4Doc={buildA4Doc}
        />
      )}
      <VoidDocumentDialog
        open={dialog === 'void'}
        onClose={close}
        name={name}
        document={props}
        refresh={refresh}
      />
    </span>
  )
}
