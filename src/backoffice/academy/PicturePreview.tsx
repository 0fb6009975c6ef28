import { Dialog, DialogBody, DialogContent, DialogTitle } from '@/ui/layers/Dialog'
import type { Picture } from './media'

export function PicturePreview({ picture, onClose }: { picture: Picture | null; onClose: () => void }) {
  return (
    <Dialog open={picture !== null} onOpenChange={(open) => open || onClose()}>
      <DialogContent className="max-w-5xl" aria-describedby={undefined}>
        <DialogTitle className="sr-only">Image Preview</DialogTitle>
        <DialogBody className="pt-14 sm:px-4">
          <img src={picture?.src} alt="" className="mx-auto max-h-[80dvh] max-w-full object-contain" />
          <p className="pt-2 text-center text-muted-foreground">{picture?.caption}</p>
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
