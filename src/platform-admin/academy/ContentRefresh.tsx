import { LoaderCircle, Plus, RefreshCw, Sparkles } from 'lucide-react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { Progress } from '@/ui/figures/Progress'
import { confirm } from '@/ui/layers/confirm'
import { Section } from '@/ui/page/Section'
import { countOf, type RefreshResult, useContentRefresh, useRefreshRun } from './refreshRun'

const SHOWN = 30

/** Has a language model write the academy's articles. */
export function ContentRefresh() {
  const { mode, processed, total, results } = useRefreshRun()
  const refresh = useContentRefresh()

  async function rewrite() {
    const agreed = await confirm({
      title: 'Rewrite all articles?',
      consequence: 'What people have written there is replaced. This cannot be undone.',
      action: 'Rewrite',
      destructive: true,
    })
    if (agreed) void refresh('rewrite')
  }

  const skipped = countOf(results, 'exists', 'skipped')
  const failed = countOf(results, 'error')
  return (
    <Section
      title="AI Content Refresh"
      icon={Sparkles}
      note="Use Tillora AI to rewrite every existing article with current platform features, or add the latest articles for newly-shipped capabilities (Marketing CRM, Backup & Restore, Realtime Presence, etc.)."
    >
      <div className="flex flex-wrap gap-2">
        <Button disabled={mode !== null} onClick={rewrite}>
          {mode === 'rewrite' ? <LoaderCircle className="animate-spin" /> : <RefreshCw />}
          Rewrite All Articles
        </Button>
        <Button variant="outline" disabled={mode !== null} onClick={() => void refresh('missing')}>
          {mode === 'missing' ? <LoaderCircle className="animate-spin" /> : <Plus />}
          Add Missing Articles
        </Button>
      </div>
      {(mode || total > 0) && (
        <div className="mt-3 grid gap-2">
          <div className="flex flex-wrap items-center gap-2">
            <span role="status" className="tabular-nums">
              {count(processed)} / {count(total)} processed
            </span>
            <Badge variant="success">✓ {count(countOf(results, 'ok', 'created'))}</Badge>
            {skipped > 0 && <Badge variant="secondary">skip {count(skipped)}</Badge>}
            {failed > 0 && <Badge variant="destructive">err {count(failed)}</Badge>}
          </div>
          <Progress label="Articles processed" value={processed} max={total} />
        </div>
      )}
      {results.length > 0 && <Results results={results.slice(-SHOWN)} />}
    </Section>
  )
}

const VARIANTS = {
  ok: 'success',
  created: 'success',
  error: 'destructive',
  exists: 'secondary',
  skipped: 'secondary',
} as const

const Results = ({ results }: { results: readonly RefreshResult[] }) => (
  <ul className="mt-3 grid max-h-60 gap-1 overflow-y-auto">
    {results.map(({ status, title, slug }) => (
      <li key={slug ?? title} className="flex items-center justify-between gap-2">
        <span className={status === 'error' ? 'truncate text-destructive' : 'truncate'}>{title || slug}</span>
        <Badge variant={VARIANTS[status] ?? 'secondary'}>{status}</Badge>
      </li>
    ))}
  </ul>
)
