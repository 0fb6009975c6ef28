/*
 * Shows the camera's picture with a problem text or a spinner over it. The video element stays
 * mounted in each state, so the ref is there for the camera to attach to before isReady turns
 * true; a problem takes precedence over the spinner.
 */
import { LoaderCircle } from 'lucide-react'
import type { RefObject } from 'react'

interface CameraPictureProps {
  video: RefObject<HTMLVideoElement | null>
  isReady: boolean
  problem?: string
}

export function CameraPicture({ video, isReady, problem }: CameraPictureProps) {
  return (
    <div className="relative grid aspect-4/3 w-full place-items-center overflow-hidden rounded-md bg-secondary">
      {/* Mirrored, as people know themselves. */}
      <video ref={video} muted playsInline className="absolute size-full -scale-x-100 object-cover" />
      {problem ? (
        <p role="alert" className="relative px-6 text-center text-destructive">
          {problem}
        </p>
      ) : (
        !isReady && (
          <LoaderCircle
            aria-label="Starting the camera"
            className="relative size-8 animate-spin motion-reduce:animate-none"
          />
        )
      )}
    </div>
  )
}
