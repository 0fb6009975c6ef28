import { useQuery } from '@tanstack/react-query'
import { Check, Copy, Printer } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { copyText } from '@/shared/files'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Skeleton } from '@/ui/page/Skeleton'
import { printStaffBadge, type StaffCode, staffBadgeImage } from './staffBadge'

const COPIED_MS = 2_000

interface StaffCodeViewProps {
  title: string
  staff: StaffCode
  /** Says of each what it is for: nobody has seen them before. */
  isNew?: boolean
  children?: ReactNode
}

/** The inside of a dialog: what somebody signs in with at a till. */
export function StaffCodeView({ title, staff, isNew, children }: StaffCodeViewProps) {
  const { name, code } = staff
  const { data: image } = useQuery({
    queryKey: ['staff-badge', name, code],
    queryFn: () => staffBadgeImage(staff),
    gcTime: 0,
  })
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])

  async function copy() {
    if (!(await copyText(code))) return notify.error('Failed to copy to clipboard')
    setCopied(true)
    notify.success('Code copied!')
  }

  return (
    <>
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
        {!isNew && (
          <DialogDescription>Scan this QR code or enter the PIN to sign in at the POS</DialogDescription>
        )}
      </DialogHeader>
      <DialogBody className="grid justify-items-center gap-3 text-center">
        <p className="font-medium text-lg">{name}</p>
        <p className="flex items-center gap-2 font-mono font-semibold text-4xl tracking-widest">
          {code}
          <Button variant="ghost" size="icon" aria-label="Copy code" onClick={copy}>
            {copied ? <Check className="text-success" /> : <Copy />}
          </Button>
        </p>
        {isNew && <DialogDescription>This is their login PIN for the POS terminal</DialogDescription>}
        {image ? (
          <img src={image} alt="Staff badge QR code" className="size-52 rounded-md border" />
        ) : (
          <Skeleton className="size-52" />
        )}
        {isNew && <p className="text-muted-foreground">Scan this QR code to sign in at the POS</p>}
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={!image} onClick={() => image && printStaffBadge(staff, image)}>
          <Printer /> Print
        </Button>
        {children}
      </DialogFooter>
    </>
  )
}

interface StaffCodeDialogProps {
  staff: StaffCode | null
  onClose: () => void
}

export function StaffCodeDialog({ staff, onClose }: StaffCodeDialogProps) {
  return (
    <Dialog open={staff !== null} onOpenChange={(open) => open || onClose()}>
      <DialogContent>{staff && <StaffCodeView title="Staff Login Code" staff={staff} />}</DialogContent>
    </Dialog>
  )
}
