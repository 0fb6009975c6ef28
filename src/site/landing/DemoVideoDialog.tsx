import { Download } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/ui/layers/Dialog'
import { siteButton } from '../siteButton'

const VIDEO_URL = '/videos/tillora-overview.mp4'

interface DemoVideoDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

export default function DemoVideoDialog({ open, onOpenChange }: DemoVideoDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        data-theme="navy"
        className="max-w-5xl overflow-y-auto [&>button:last-child]:bg-background/80"
      >
        <DialogTitle className="sr-only">Tillora Product Demo</DialogTitle>
        <Player open={open} />
        <div className="flex flex-wrap items-center justify-between gap-3 p-4 sm:px-6">
          <div>
            <p className="font-semibold">The complete restaurant operating system</p>
            <DialogDescription className="text-sm">
              ~25 second overview · POS, KDS, BI, Loyalty & Franchise control
            </DialogDescription>
          </div>
          <a href={VIDEO_URL} download className={siteButton('outline', 'small')}>
            <Download aria-hidden /> Download MP4
          </a>
        </div>
      </DialogContent>
    </Dialog>
  )
}

/** Plays from the start each time it is opened, and is silent as soon as it is closed. */
function Player({ open }: { open: boolean }) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const player = video.current!
    if (!open) return player.pause()
    player.currentTime = 0
    // Some browsers let only the visitor begin. He has the player's own controls.
    player.play().catch(() => {})
  }, [open])

  return (
    // biome-ignore lint/a11y/useMediaCaption: what it says stands in the picture, and it has no sound
    <video
      ref={video}
      src={VIDEO_URL}
      controls
      playsInline
      preload="metadata"
      className="aspect-video w-full shrink-0 rounded-t-lg bg-black"
    />
  )
}
