import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { FootBar } from '@/ui/page/FootBar'

interface UnsavedBarProps {
  changes: number
  /** Of what is being saved, where that takes a while. */
  saved?: number
  saveLabel: string
  isSaving: boolean
  onDiscard: () => void
  onSave: () => void
}

/** Stands at the foot of the page while something is changed that isn't saved. */
export function UnsavedBar({ changes, saved = 0, saveLabel, isSaving, onDiscard, onSave }: UnsavedBarProps) {
  if (changes === 0 && !isSaving) return null
  return (
    <FootBar className="-mx-4 lg:-mx-6 max-sm:mx-0">
      <p className="mr-auto font-semibold tabular-nums">
        {isSaving && saved > 0
          ? `${count(saved)} of ${count(changes)} saved`
          : `${count(changes)} unsaved ${changes === 1 ? 'change' : 'changes'}`}
      </p>
      <Button variant="ghost" disabled={isSaving} onClick={onDiscard}>
        Discard
      </Button>
      <Button disabled={isSaving} onClick={onSave}>
        {isSaving ? 'Saving…' : saveLabel}
      </Button>
    </FootBar>
  )
}
