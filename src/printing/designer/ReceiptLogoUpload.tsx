/*
 * Lets the user choose, check and upload a logo image, or remove the one in the field. A chosen
 * file goes through logoFault first, and a file without a fault is uploaded; the result becomes
 * the field's value through onValueChange. That value decides which half is shown: the picture
 * with Remove, or the upload button.
 */
import { Trash2, Upload } from 'lucide-react'
import { useRef } from 'react'
import { messageOf } from '@/shared/failures/causes'
import { Button } from '@/ui/Button'
import type { BoundField } from '@/ui/fields/Form'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { logoFault, uploadReceiptLogo } from './receiptLogo'

/** Uploads at once; receipts have the new logo when the design is saved. */
export function ReceiptLogoUpload({
  tenantId,
  id,
  value: address,
  onValueChange,
  ref,
}: BoundField<string> & { tenantId: string }) {
  const chooser = useRef<HTMLInputElement>(null)
  const upload = useSave((file: File) => uploadReceiptLogo(tenantId, file), {
    success: 'Logo uploaded',
    failure: 'Upload failed',
    onSaved: onValueChange,
    // A refusal by the row rules gets a message of its own and returns true. Any other error
    // returns false, with nothing said here.
    onFailed(error) {
      if (!/row-level security/i.test(messageOf(error))) return false
      notify.error(
        'You don’t have permission to upload a logo for this tenant. Sign in as a manager/admin for this customer and try again.',
      )
      return true
    },
  })

  // The list of files can be empty, and then nothing happens. A fault is told and ends it before
  // any request is made.
  async function choose(file: File | undefined) {
    if (!file) return
    const fault = await logoFault(file)
    if (fault) notify.error(fault)
    else upload.mutate(file)
  }

  if (address) {
    return (
      <div className="flex items-center gap-3">
        <img
          src={address}
          alt="Receipt logo"
          className="size-16 rounded-md border bg-white object-contain p-1"
        />
        <Button id={id} ref={ref} variant="outline" size="sm" onClick={() => onValueChange('')}>
          <Trash2 /> Remove
        </Button>
      </div>
    )
  }
  // The file input is hidden, and the button opens it through the ref.
  return (
    <div>
      <input
        ref={chooser}
        type="file"
        accept="image/*"
        hidden
        onChange={({ target }) => {
          // The file is taken out before the input is emptied below, and stays usable afterwards.
          void choose(target.files?.[0])
          // The same file can be chosen again after it was mended.
          target.value = ''
        }}
      />
      <Button
        id={id}
        ref={ref}
        variant="outline"
        disabled={upload.isPending}
        onClick={() => chooser.current?.click()}
      >
        <Upload /> {upload.isPending ? 'Uploading...' : 'Upload Logo'}
      </Button>
      <p className="mt-1.5 text-muted-foreground text-xs">Max 2 MB. PNG or JPG recommended.</p>
    </div>
  )
}
