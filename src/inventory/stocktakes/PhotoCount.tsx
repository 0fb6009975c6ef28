/*
 * Takes a photo of a count sheet, has its counts read on request, and lets the user correct, tick
 * and save them beside the picture. Texts and ticks are both keyed by line number, so a suggestion
 * and a value typed by hand go the same way from there on. Reading only fills in texts; it ticks
 * nothing, and saving passes on just the ticked lines. A new photo or a new reading starts the
 * texts and ticks over. Counts are saved first, then the photo is noted and the lines are fetched
 * again.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { ServerFunctionError } from '@/core/serverFunctions'
import { counted } from '@/shared/counted'
import { parseCountQuantity } from '@/shared/countQuantity'
import { failureText } from '@/shared/failures/failures'
import { count } from '@/shared/officeText'
import { Button, buttonVariants } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Input } from '@/ui/fields/Input'
import { Badge } from '@/ui/figures/Badge'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import { type CountLine, linesQuery } from './countLines'
import {
  acceptedCounts,
  LARGEST_PHOTO,
  notePhoto,
  type ReadCount,
  readCounts,
  readPhoto,
} from './photoCounts'
import type { Stocktake } from './stocktakes'
import type { Counting } from './useCounting'

/** Each has a field: a count of the whole shop would take seconds to draw. */
const MOST_ROWS = 200

interface Photo {
  url: string
  /**
   * An ISO time made from the file's last modification. It is only the proposal put to the user,
   * who settles the time of the count when saving.
   */
  takenAt: string
}

interface PhotoCountProps {
  stocktake: Stocktake
  lines: readonly CountLine[]
  counting: Counting
  /** When the sheet on the photo was filled in. Null where the user thought better of it. */
  askWhen: (proposed: string) => Promise<string | null>
}

const failed = (title: string, description: string) => notify.error(title, { description })

/** Turns the photo of a filled-in count sheet into counts, each of which somebody has to accept. */
export function PhotoCount({ stocktake, lines, counting, askWhen }: PhotoCountProps) {
  const client = useQueryClient()
  const [photo, setPhoto] = useState<Photo | null>(null)
  // Stays empty until a reading finds something, and while it is empty all lines are offered for
  // typing by hand.
  const [suggested, setSuggested] = useState<ReadCount[]>([])
  // What stands in each field, by line number. A line without an entry shows an empty field. The
  // map is replaced on each change, never altered in place, as React compares state by identity.
  const [texts, setTexts] = useState<ReadonlyMap<number, string>>(new Map())
  const [search, setSearch] = useState('')
  // Line numbers, not line ids. A tick is the user's acceptance, whether set row by row or for all
  // suggestions of high confidence at once; the latter adds to the ticks already there.
  const [ticked, setTicked] = useState<ReadonlySet<number>>(new Set())

  // Checks the size before reading, so too large a file leaves the current photo and the work on
  // it as they were.
  async function choose(file: File | undefined) {
    if (!file) return
    if (file.size > LARGEST_PHOTO) {
      failed('Photo too large', 'Please use an image under 8 MB.')
      return
    }
    try {
      // The photo is read before any state is set. If that fails, control goes to the catch with
      // the earlier photo, its suggestions and its ticks intact; if it succeeds, all that belonged
      // to the earlier photo is cleared.
      setPhoto({ url: await readPhoto(file), takenAt: new Date(file.lastModified).toISOString() })
      setSuggested([])
      setTexts(new Map())
      setTicked(new Set())
    } catch (error) {
      failed('This photo could not be opened', failureText(error))
    }
  }

  const reading = useMutation({
    // The photo is there by now: the button that starts this is drawn only once one has been
    // chosen.
    mutationFn: () => readCounts(photo!.url, stocktake.tenant_id, lines),
    onSuccess({ rows = [], note }) {
      // A reply without rows counts as an empty one, which empties the list of suggestions and is
      // reported as nothing found.
      setSuggested(rows)
      // The whole map is replaced, so texts typed before the reading are dropped along with those
      // of an earlier one. The expression as read goes into the field, where it can still be
      // corrected.
      setTexts(new Map(rows.map((row) => [row.line_no, row.counted_value_expression])))
      setTicked(new Set())
      if (rows.length === 0) failed('No counts found', 'Nothing on this photo belongs to this stocktake.')
      else
        notify.success('OCR complete', {
          description: [`${rows.length} row(s) suggested — please confirm each.`, note]
            .filter(Boolean)
            .join(' '),
        })
    },
    onError(error) {
      // Two signs of a missing set-up are accepted: the flag in the server's reply, or a message
      // that mentions an API key or a gateway. Both lead to the advice to type the counts by hand,
      // other errors to their own text.
      const isMissing =
        (error instanceof ServerFunctionError && error.reply.not_configured) ||
        /API_KEY|gateway/i.test(error.message)
      failed(
        'OCR unavailable',
        isMissing
          ? 'AI vision is not configured. You can still transcribe manually side-by-side.'
          : failureText(error),
      )
    },
  })

  const saving = useMutation({
    async mutationFn() {
      // A ticked line without a text is passed on as an empty one. If nothing is left to save, it
      // ends here, before the user is asked for a time.
      const accepted = acceptedCounts(lines, ticked, (line) => texts.get(line) ?? '')
      if (accepted.length === 0) {
        failed('Nothing to save', 'Tick the rows you want to accept first.')
        return
      }
      // Asked once for the whole sheet. Without an answer nothing is saved, and texts and ticks
      // stay for another try.
      const at = await askWhen(photo!.takenAt)
      if (!at) return
      // Holds the ids of the lines that were saved, which may be fewer than were accepted. What
      // follows goes by these, not by what was sent.
      const saved = new Set(await counting.saveSheet(accepted, at))
      if (saved.size === 0) return
      // Saved lines come back as ids while ticks are line numbers, so they are translated before
      // the two are compared.
      const numbers = new Set(lines.filter(({ id }) => saved.has(id)).map(({ line_no }) => line_no))
      // Only the saved lines lose their tick: with 3, 5 and 8 ticked and 5 not saved, 5 stays
      // ticked and can be sent again. The updater form takes the ticks as they are now, since they
      // may have changed during the waiting.
      setTicked((before) => new Set([...before].filter((line) => !numbers.has(line))))
      notify.success('Saved', { description: `${counted(saved.size, 'count')} applied from the photo.` })
      // The counts are already saved at this point. Its failure is caught on the spot, as it would
      // otherwise show up as a failed save and keep the lines from being fetched again.
      await notePhoto(stocktake, photo!.url, counting.userId).catch((error) =>
        console.warn('[stocktake] the photo was not noted', error),
      )
      // Awaited, so the save button stays disabled until the lines on screen have been fetched
      // anew.
      await client.invalidateQueries({ queryKey: linesQuery(stocktake.id).queryKey })
    },
    onError: (error) => failed('Save failed', failureText(error)),
  })

  const confidence = new Map(suggested.map((row) => [row.line_no, row.confidence]))
  const byNumber = new Map(lines.map((line) => [line.line_no, line]))
  // Suggestions keep the order in which they were read. A number that belongs to no line of this
  // stocktake yields an empty array, which flatMap drops, so a misread line number gets no row.
  const offered = suggested.length > 0 ? suggested.flatMap((row) => byNumber.get(row.line_no) ?? []) : lines
  const wanted = search.trim().toLowerCase()
  // Name and SKU are joined and searched as one lower-case text; a missing SKU adds nothing.
  const found = offered.filter(({ name, sku }) => `${name} ${sku ?? ''}`.toLowerCase().includes(wanted))
  // Cut after the search, so the search reaches lines beyond the first 200. With 350 found, 200
  // are drawn and a note below the list gives the full number.
  const rows = found.slice(0, MOST_ROWS)
  // Works on a copy, because React would see no change in a set that was altered and passed back.
  function tick(line: number, isTicked: boolean) {
    const next = new Set(ticked)
    if (isTicked) next.add(line)
    else next.delete(line)
    setTicked(next)
  }

  return (
    <Section
      title="Capture from photo"
      note="Take a photo of the completed printed count sheet. OCR suggestions are never applied automatically — confirm each row (or bulk-accept high-confidence rows) before saving."
    >
      <div className="grid gap-4">
        <div className="flex flex-wrap gap-2">
          <label className={buttonVariants({ variant: 'outline', className: 'cursor-pointer' })}>
            Choose photo
            <input
              type="file"
              accept="image/*"
              capture="environment"
              className="sr-only"
              onChange={(event) => {
                // The file is picked from the input before choose first waits, so emptying the
                // input straight afterwards doesn't take it away.
                void choose(event.target.files?.[0])
                // The same file can be chosen again.
                event.target.value = ''
              }}
            />
          </label>
          {photo && (
            <>
              <Button disabled={reading.isPending} onClick={() => reading.mutate()}>
                {reading.isPending ? 'Reading…' : 'Read counts'}
              </Button>
              <Button
                variant="outline"
                disabled={suggested.length === 0}
                onClick={() =>
                  setTicked(
                    new Set([
                      ...ticked,
                      ...suggested.filter((row) => row.confidence === 'high').map((row) => row.line_no),
                    ]),
                  )
                }
              >
                Accept high-confidence
              </Button>
              <Button disabled={saving.isPending} onClick={() => saving.mutate()}>
                Save accepted
              </Button>
            </>
          )}
        </div>
        {photo && (
          <div className="grid items-start gap-6 lg:grid-cols-2">
            <img
              src={photo.url}
              alt="The count sheet"
              className="w-full rounded-md border lg:sticky lg:top-4"
            />
            <div>
              <h3 className="font-semibold">Review suggested counts</h3>
              {suggested.length === 0 && (
                <p className="text-muted-foreground">
                  {reading.isPending
                    ? 'Reading the sheet…'
                    : 'No OCR suggestions yet. If AI is unavailable, you can still transcribe manually below by ticking rows and typing values.'}
                </p>
              )}
              {offered.length > MOST_ROWS && (
                <Input
                  aria-label="Search products"
                  placeholder="Search products..."
                  className="my-2"
                  value={search}
                  onValueChange={setSearch}
                />
              )}
              <ul className="max-h-[70dvh] divide-y divide-hairline overflow-y-auto">
                {rows.map((line) => (
                  <PhotoRow
                    key={line.id}
                    line={line}
                    confidence={confidence.get(line.line_no)}
                    text={texts.get(line.line_no) ?? ''}
                    isTicked={ticked.has(line.line_no)}
                    onTick={(isTicked) => tick(line.line_no, isTicked)}
                    onText={(text) => setTexts(new Map(texts).set(line.line_no, text))}
                  />
                ))}
              </ul>
              {found.length > rows.length && (
                <p className="text-muted-foreground text-xs">
                  {`The first ${MOST_ROWS} of ${count(found.length)}: search for the others.`}
                </p>
              )}
            </div>
          </div>
        )}
      </div>
    </Section>
  )
}

interface PhotoRowProps {
  line: CountLine
  /**
   * Missing where the line wasn't suggested; the row then has no confidence badge. Only 'high' is
   * shown as a success, every other value as a warning.
   */
  confidence?: string
  text: string
  isTicked: boolean
  onTick: (isTicked: boolean) => void
  onText: (text: string) => void
}

/**
 * Keeps no state of its own: text and tick come from the parent and each change goes back there.
 * The tick doesn't depend on the text, so a row can be ticked before anything is typed.
 */
function PhotoRow({ line, confidence, text, isTicked, onTick, onText }: PhotoRowProps) {
  // Parsed on each render in the line's own unit, which shows the result or the error while
  // typing. A blank text gives null rather than an error, so an untouched row isn't marked
  // invalid.
  const result = text.trim() ? parseCountQuantity(text, line.unit) : null
  return (
    <li className="flex items-center gap-3 py-2">
      <Checkbox
        aria-label={`Accept ${line.name}`}
        checked={isTicked}
        onCheckedChange={(next) => onTick(next === true)}
      />
      <div className="min-w-0 grow">
        <p className="truncate">{`${line.line_no}. ${line.name}`}</p>
        <p className="flex flex-wrap gap-1">
          {confidence && <Badge variant={confidence === 'high' ? 'success' : 'warning'}>{confidence}</Badge>}
          {line.counted_qty !== null && <Badge variant="secondary">already counted</Badge>}
        </p>
      </div>
      <div className="w-32 shrink-0 text-right">
        <Input
          aria-label={`Count of ${line.name}`}
          aria-invalid={result?.ok === false || undefined}
          placeholder="—"
          inputMode="decimal"
          className="h-control-sm text-right"
          value={text}
          onValueChange={onText}
        />
        {result && (
          <p className={`text-xs ${result.ok ? 'text-muted-foreground' : 'text-destructive'}`}>
            {result.ok ? `= ${result.value} ${line.unit ?? ''}` : result.error}
          </p>
        )}
      </div>
    </li>
  )
}
