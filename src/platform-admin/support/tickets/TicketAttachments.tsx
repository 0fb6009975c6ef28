import { FileText, Image, X } from 'lucide-react'
import { type ClipboardEvent, type DragEvent, useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { notify } from '@/ui/layers/toast'
import {
  attachmentName,
  isImage,
  LARGEST_BYTES,
  openAttachment,
  removeAttachment,
  TICKET_ATTACHMENT_TYPES,
  uploadAttachment,
} from './attachments'

interface TicketAttachmentUploaderProps {
  attachments: readonly string[]
  onAttachmentsChange: (paths: string[]) => void
  folder: string
  /** What is sent meanwhile would go without the file. */
  onUploading: (isUploading: boolean) => void
  disabled?: boolean
}

/** Takes files that are chosen, dropped or pasted. */
export function TicketAttachmentUploader({
  attachments,
  onAttachmentsChange,
  folder,
  onUploading,
  disabled = false,
}: TicketAttachmentUploaderProps) {
  const picker = useRef<HTMLInputElement>(null)
  const [isBusy, setBusy] = useState(false)
  const [isOver, setOver] = useState(false)

  async function upload(chosen: readonly File[]) {
    if (chosen.length === 0 || isBusy || disabled) return
    setBusy(true)
    onUploading(true)
    const added: string[] = []
    try {
      for (const file of chosen) {
        if (file.size > LARGEST_BYTES) {
          notify.error('File too large', { description: `${file.name} exceeds 10MB limit` })
        } else added.push(await uploadAttachment(folder, file))
      }
    } catch (error) {
      console.error('Upload error:', error)
      notify.error('Upload failed', { description: 'Could not upload file' })
    }
    // What has arrived before another file failed is kept.
    if (added.length > 0) onAttachmentsChange([...attachments, ...added])
    setBusy(false)
    onUploading(false)
  }
  function remove(path: string) {
    onAttachmentsChange(attachments.filter((other) => other !== path))
    removeAttachment(path).catch((error) => console.warn('[tickets] file not removed:', error))
  }
  const drop = (event: DragEvent) => {
    event.preventDefault()
    setOver(false)
    void upload([...event.dataTransfer.files])
  }
  const paste = (event: ClipboardEvent) => {
    if (event.clipboardData.files.length === 0) return
    event.preventDefault()
    void upload([...event.clipboardData.files])
  }
  return (
    <div className="grid gap-2">
      <button
        type="button"
        disabled={disabled || isBusy}
        className={cn(
          'focus-ring rounded-md border border-dashed px-4 py-3 text-center text-muted-foreground text-sm disabled:opacity-60',
          isOver && 'border-primary bg-primary/5',
        )}
        onClick={() => picker.current?.click()}
        onPaste={paste}
        onDrop={drop}
        onDragOver={(event) => {
          event.preventDefault()
          setOver(true)
        }}
        onDragLeave={() => setOver(false)}
      >
        {isBusy ? (
          'Uploading...'
        ) : (
          <>
            <span className="block">Drop files, paste screenshots, or click to browse</span>
            <span className="block text-xs">Images, PDFs, documents — max 10MB each</span>
          </>
        )}
      </button>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        aria-label="Files"
        accept={TICKET_ATTACHMENT_TYPES.join()}
        onChange={({ target }) => {
          void upload([...(target.files ?? [])])
          target.value = ''
        }}
      />
      {attachments.length > 0 && (
        <ul className="flex flex-wrap gap-2">
          {attachments.map((path) => (
            <li key={path} className="flex items-center rounded-md border pl-2 text-sm">
              <Kind path={path} />.{path.split('.').at(-1)}
              <Button
                variant="ghost"
                size="icon"
                aria-label={`Remove ${attachmentName(path)}`}
                disabled={isBusy}
                onClick={() => remove(path)}
              >
                <X aria-hidden />
              </Button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

export function TicketAttachmentList({ attachments }: { attachments: readonly string[] | null }) {
  if (!attachments?.length) return null
  return (
    <ul className="flex flex-wrap gap-x-4 gap-y-1">
      {attachments.map((path) => (
        <li key={path}>
          <Button
            variant="link"
            className="h-auto px-0"
            onClick={() => void openAttachment(path).catch((error) => notify.error(error))}
          >
            <Kind path={path} />
            {attachmentName(path)}
          </Button>
        </li>
      ))}
    </ul>
  )
}

const Kind = ({ path }: { path: string }) => {
  const Icon = isImage(path) ? Image : FileText
  return <Icon aria-hidden className="size-4" />
}
