/*
 * Shows the screensaver pictures of one place and lets somebody add or remove them. The list comes
 * from a query, while uploads and removals are saves that name the same key to refresh, so neither
 * edits the list by hand. The visible upload button clicks a hidden file input, whose change event
 * starts the upload.
 */
import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import {
  readScreensaver,
  removeScreensaverImage,
  type ScreensaverImage,
  type ScreensaverPlace,
  uploadScreensaverImages,
} from './screensaverImages'

/**
 * The query key below begins with this, and both saves pass it as what to refresh. If the two
 * drifted apart, an added or removed picture would not show up by itself.
 */
const LISTS = ['customer_display_media']
const GRID = 'grid grid-cols-2 gap-3 sm:grid-cols-3 lg:grid-cols-4'

/** The pictures that a display shows while nobody buys. */
export function Screensaver({ place }: { place: ScreensaverPlace }) {
  const picker = useRef<HTMLInputElement>(null)
  // The place is part of the key, so that another branch gets its own cache entry instead of the
  // pictures of the previous one.
  const { data, error, refetch } = useQuery({
    queryKey: [...LISTS, 'setup', place],
    queryFn: () => readScreensaver(place),
  })
  // A file that is turned down is reported through the callback and doesn't stop the others: of
  // two pictures and a PDF, the PDF gives an error message and the result is 2.
  const upload = useSave(
    (files: File[]) => uploadScreensaverImages(place, files, (problem) => notify.error(problem)),
    {
      refresh: LISTS,
      // The result counts the pictures that were added. At 0 there is no success message, for the
      // callback has then told what went wrong.
      onSaved: (added) => added > 0 && notify.success('Images added to screensaver'),
    },
  )
  return (
    <Section
      title="Screensaver — food photos"
      note="Images shown full-screen on the Customer Display when there is no active sale. Best results: landscape, 1280×800 or larger."
      action={
        <Button
          size="sm"
          variant="outline"
          disabled={upload.isPending}
          onClick={() => picker.current?.click()}
        >
          {upload.isPending ? 'Uploading…' : 'Upload images'}
        </Button>
      }
    >
      <input
        ref={picker}
        type="file"
        accept="image/*"
        multiple
        hidden
        aria-label="Images for the screensaver"
        onChange={({ target }) => {
          // The files are copied into an array first, because clearing the input's value below
          // also empties its selection.
          const files = [...(target.files ?? [])]
          // The same file may be chosen again.
          target.value = ''
          if (files.length > 0) upload.mutate(files)
        }}
      />
      <p className="mb-3 text-muted-foreground text-xs">JPEG, PNG, or WebP — multiple files allowed</p>
      {error && !data && <LoadError what="The images" error={error} onRetry={refetch} />}
      {!error && !data && <Skeleton className="h-32" />}
      {data?.length === 0 && (
        <p className="text-muted-foreground">
          No screensaver images yet. The display will show a plain "Welcome" screen until you add some.
        </p>
      )}
      <ul className={GRID}>
        {data?.map((image) => (
          <Picture key={image.id} image={image} />
        ))}
      </ul>
    </Section>
  )
}

/**
 * Each picture has its own removal, so while one is being removed the buttons of the others still
 * work.
 */
function Picture({ image }: { image: ScreensaverImage }) {
  const removal = useSave(removeScreensaverImage, { success: 'Image removed', refresh: LISTS })
  return (
    <li className="group relative aspect-8/5 overflow-hidden rounded-md bg-muted">
      {image.address && (
        <img src={image.address} alt={image.caption ?? ''} className="size-full object-cover" />
      )}
      {image.branch_id === null && (
        <Badge variant="secondary" className="absolute top-2 left-2">
          All branches
        </Badge>
      )}
      <Button
        size="sm"
        variant="outline"
        // Fingers don't hover.
        className="absolute right-2 bottom-2 focus-visible:opacity-100 group-hover:opacity-100 pointer-fine:opacity-0"
        disabled={removal.isPending}
        onClick={() => removal.mutate(image)}
      >
        <Trash2 /> Remove
      </Button>
    </li>
  )
}
