import { useQuery } from '@tanstack/react-query'
import { ImagePlus, Send, X } from 'lucide-react'
import { type RefObject, useRef } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import type { Mode } from './messages'
import { pictureFrom, problemOf } from './screenshot'

export interface Draft {
  text: string
  picture: string | null
}

export const NO_DRAFT: Draft = { text: '', picture: null }

interface QuestionFormProps {
  mode: Mode
  draft: Draft
  onDraft: (change: Partial<Draft>) => void
  onSend: () => void
  isAnswering: boolean
  field: RefObject<HTMLInputElement | null>
}

export function QuestionForm({ mode, draft, onDraft, onSend, isAnswering, field }: QuestionFormProps) {
  const files = useRef<HTMLInputElement>(null)
  const destination = useDestination(draft.picture !== null)
  const isHelp = mode === 'help'

  async function attach(file: File) {
    const problem = problemOf(file)
    if (problem) return void notify.error(problem)
    try {
      onDraft({ picture: await pictureFrom(file) })
      notify.success('Screenshot attached!')
    } catch {
      notify.error('This image can’t be read')
    }
  }

  return (
    <form
      className="grid gap-2 border-t p-3"
      onSubmit={(event) => {
        event.preventDefault()
        onSend()
      }}
    >
      {draft.picture && (
        <div className="flex items-center gap-2 text-xs">
          <img src={draft.picture} alt="" className="size-10 rounded-sm border object-cover" />
          <p className="min-w-0 grow">
            <span className="font-medium">Screenshot attached</span>
            <br />
            <span className="text-muted-foreground">{destination ?? 'A moment…'}</span>
          </p>
          <Button
            variant="ghost"
            size="icon"
            aria-label="Remove screenshot"
            onClick={() => onDraft({ picture: null })}
          >
            <X />
          </Button>
        </div>
      )}
      <div className="flex gap-1.5">
        {isHelp && (
          <>
            <input
              ref={files}
              type="file"
              accept="image/*"
              hidden
              onChange={({ currentTarget }) => {
                const file = currentTarget.files?.[0]
                // The same file can be chosen again.
                currentTarget.value = ''
                if (file) void attach(file)
              }}
            />
            <Button
              variant="ghost"
              size="icon"
              title="Upload screenshot"
              aria-label="Upload screenshot"
              disabled={isAnswering}
              // A browser opens its files for a click alone.
              instantTouch={false}
              onClick={() => files.current?.click()}
            >
              <ImagePlus />
            </Button>
          </>
        )}
        <Input
          ref={field}
          aria-label="Question"
          autoComplete="off"
          maxLength={2000}
          placeholder={isHelp ? 'Ask Zippi anything...' : 'Ask about sales, margins, stock...'}
          value={draft.text}
          onValueChange={(text) => onDraft({ text })}
          disabled={isAnswering}
          onPaste={(event) => {
            const pasted = [...event.clipboardData.items].find(({ type }) => type.startsWith('image/'))
            const file = isHelp && pasted?.getAsFile()
            if (!file) return
            event.preventDefault()
            void attach(file)
          }}
        />
        <Button
          type="submit"
          size="icon"
          aria-label="Send"
          disabled={isAnswering || (draft.picture ? !destination : !draft.text.trim())}
        >
          <Send />
        </Button>
      </div>
    </form>
  )
}

/** Said before a picture leaves the house: it shows whatever was on the screen. */
function useDestination(isAsked: boolean): string | undefined {
  const { data, error } = useQuery({
    queryKey: ['zippie-help', 'pictures'],
    queryFn: async () => callServerFunction('zippie-help', { action: 'about_pictures' }),
    enabled: isAsked,
  })
  if (error) return 'Nobody could be asked where pictures go. It is sent to Tillora.'
  if (!data) return
  const { goesTo } = data as { goesTo: string | null }
  return goesTo
    ? `Goes to ${goesTo}, with this question only. Is anything on it private?`
    : 'Zippi can’t see pictures: say in words what it shows.'
}
