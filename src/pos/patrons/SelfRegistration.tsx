/*
 * Draws a QR code for the company's join link and prints the link below it, with a skeleton until
 * the picture is ready.
 */
import { useQuery } from '@tanstack/react-query'
import { getPublicOrigin } from '@/auth/publicOrigin'
import { DialogBody } from '@/ui/layers/Dialog'
import { Skeleton } from '@/ui/page/Skeleton'

const SIZE_PX = 220

/** A code that leads the customer's phone to the form where he joins by himself. */
export function SelfRegistration({ tenantId }: { tenantId: string }) {
  const link = `${getPublicOrigin()}/join/${tenantId}`
  const { data: picture } = useQuery({
    queryKey: ['join-code', link],
    // The QR library is loaded only when a code is first needed. The picture depends on nothing
    // but the link in the key, so it never goes stale.
    queryFn: async () => {
      const { toDataURL } = await import('qrcode')
      return toDataURL(link, { width: SIZE_PX, margin: 2 })
    },
    staleTime: Number.POSITIVE_INFINITY,
  })
  return (
    <DialogBody className="grid place-content-center justify-items-center gap-3 text-center">
      {picture ? (
        <img src={picture} alt="" width={SIZE_PX} height={SIZE_PX} className="rounded-md border" />
      ) : (
        <Skeleton className="size-55" />
      )}
      <p>Customer scans to register automatically</p>
      <p className="select-text break-all text-muted-foreground text-sm">{link}</p>
    </DialogBody>
  )
}
