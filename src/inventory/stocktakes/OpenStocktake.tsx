import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Ellipsis } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useCompanyOptions } from '@/device/options/useCompanyOptions'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { tabPath } from '@/frame/tabs/officePage'
import { counted } from '@/shared/counted'
import { count, day, money } from '@/shared/officeText'
import { printHtmlInWindow } from '@/shared/printPage'
import { Button } from '@/ui/Button'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { type ListFormat, saveList } from '@/ui/dataTable/saveList'
import { Progress } from '@/ui/figures/Progress'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Menu, MenuContent, MenuTrigger } from '@/ui/layers/Menu'
import { type MenuAction, MenuItems } from '@/ui/layers/menuActions'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useSave } from '@/ui/record/useSave'
import { CancelStocktake } from './CancelStocktake'
import { CountTable, Difference } from './CountTable'
import { type CountFigures, figuresOf, linesQuery, type SecondCount } from './countLines'
import { countSheet, varianceCsv } from './countPapers'
import { PhotoCount } from './PhotoCount'
import { PostStocktake } from './PostStocktake'
import { RemoteCountLinks } from './RemoteCountLinks'
import { sellingPricesQuery } from './sheets'
import {
  completeStocktake,
  detailsOf,
  isCounting,
  isReviewed,
  type Stocktake,
  stocktakeStatus,
} from './stocktakes'
import { useCounting } from './useCounting'
import { useMoment } from './useMoment'
import { useQuestion } from './useQuestion'
import { WhereCounted } from './WhereCounted'

interface OpenStocktakeProps {
  stocktake: Stocktake
  onClose: () => void
}

export function OpenStocktake({ stocktake, onClose }: OpenStocktakeProps) {
  const client = useQueryClient()
  const { isEnabled } = useCompanyOptions()
  const option = (key: string) => isEnabled(key, stocktake.branch_id)
  const { mayManage: mayEnd } = useMayManage('process_stocktake', stocktake.tenant_id)
  const { mayManage: mayInvite } = useMayManage('do_stocktake', stocktake.tenant_id)
  const [dialog, setDialog] = useState<'post' | 'cancel' | null>(null)
  const details = detailsOf(stocktake)
  const isOpen = isCounting(stocktake)
  const isBlind = isOpen && (option('stock.blind_counts') || details.blindOverride === true)

  const query = linesQuery(stocktake.id)
  const { data: lines, error, refetch } = useQuery(query)
  const figures = useMemo(() => figuresOf(lines ?? []), [lines])
  const { data: prices } = useQuery(sellingPricesQuery(stocktake.branch_id, details.showSellPrice === true))

  const { asked: second, ask: askWhere } = useQuestion<SecondCount, number | null>()
  const when = useMoment(stocktake)
  const counting = useCounting(stocktake, {
    ask: askWhere,
    askWhen: when.ofTyped,
  })
  const { unsaved, saveAll, userId } = counting

  const saving = useSave(saveAll, {
    onSaved: (isSaved) => isSaved && notify.success('Saved', { description: 'Counts saved successfully' }),
  })
  const completing = useSave(
    async () => {
      if (!(await saveAll())) return false
      await completeStocktake(stocktake)
      // Others have counted too.
      await client.invalidateQueries({ queryKey: query.queryKey })
      return true
    },
    {
      refresh: ['stocktakes'],
      onSaved: (isDone) =>
        isDone &&
        notify.success('Completed', {
          description: 'Stocktake marked as completed. Review variances and post.',
        }),
    },
  )
  const isBusy = saving.isPending || completing.isPending

  function printSheet() {
    const html = countSheet(lines ?? [], {
      number: stocktake.stocktake_number ?? '',
      instructions: details.instructions,
      prices: details.showSellPrice ? (prices ?? new Map()) : undefined,
    })
    if (!printHtmlInWindow(html)) {
      return void notify.error('Popup blocked', { description: 'Allow popups to print the count sheet.' })
    }
    void when.notePrinted(userId)
  }

  async function openPosting() {
    setDialog('post')
    // What it says of the count must hold what others have counted since.
    await refetch()
  }

  const exportLines = (format: ListFormat) =>
    saveList({ name: `${stocktake.stocktake_number}.csv`, csv: varianceCsv(lines ?? []) }, format)
  const further: MenuAction[] = []
  if (!isBlind) {
    further.push(
      { label: 'Export CSV', disabled: !lines, onSelect: () => exportLines('csv') },
      { label: 'Export Excel', disabled: !lines, onSelect: () => exportLines('xlsx') },
    )
  }
  const mayPost = mayEnd && (isOpen || isReviewed(stocktake))
  if (mayPost) {
    further.push({ label: 'Cancel', destructive: true, onSelect: () => setDialog('cancel') })
  }

  const table = (
    <CountTable
      lines={lines}
      error={error}
      onRetry={refetch}
      figures={figures}
      counting={counting}
      isOpen={isOpen}
      isBlind={isBlind}
      onPrintSheet={printSheet}
    />
  )
  return (
    <>
      <PageHeader
        className="flex-wrap"
        back={{ to: tabPath('stocktakes'), label: 'Counts' }}
        title={stocktake.stocktake_number ?? 'Stocktake'}
        subtitle={`${stocktake.branches?.name ?? ''} • Started ${day(stocktake.started_at)}`}
        state={<State>{stocktakeStatus(stocktake.status)}</State>}
        actions={
          <>
            {/* Narrow screens have them behind the dots. */}
            {!isBlind && (
              <ExportButtons className="max-lg:hidden" disabled={!lines} onExport={exportLines}>
                Export CSV
              </ExportButtons>
            )}
            {mayPost && (
              <Button variant="outline" className="max-lg:hidden" onClick={() => setDialog('cancel')}>
                Cancel
              </Button>
            )}
            {isOpen && (
              <>
                <Button
                  variant="outline"
                  className="max-sm:hidden"
                  disabled={isBusy}
                  onClick={() => saving.mutate()}
                >
                  {saving.isPending ? 'Saving...' : 'Save Counts'}
                </Button>
                <Button variant="outline" disabled={isBusy} onClick={() => completing.mutate()}>
                  Complete
                </Button>
              </>
            )}
            {mayPost && (
              <Button disabled={!lines} onClick={openPosting}>
                Post to Stock
              </Button>
            )}
            {further.length > 0 && (
              <Menu>
                <MenuTrigger asChild>
                  <Button variant="outline" size="icon" aria-label="More" className="lg:hidden">
                    <Ellipsis />
                  </Button>
                </MenuTrigger>
                <MenuContent align="end">
                  <MenuItems actions={further} />
                </MenuContent>
              </Menu>
            )}
          </>
        }
      />
      {unsaved.size > 0 && (
        <Alert
          variant="destructive"
          title={`${counted(unsaved.size, 'count')} not saved`}
          actions={
            <Button size="sm" variant="outline" disabled={isBusy} onClick={() => saving.mutate()}>
              Try again
            </Button>
          }
        >
          What isn’t saved stands on this screen only, and keeps the time at which it was counted.
        </Alert>
      )}
      <Figures figures={figures} isOpen={isOpen} isBlind={isBlind} />
      {isOpen && when.moment && (
        <Alert
          actions={
            <Button size="sm" variant="outline" onClick={when.forget}>
              Count now
            </Button>
          }
        >
          {`Typed counts are those of ${when.text}.`}
        </Alert>
      )}
      {isOpen ? (
        <TabbedSections
          tabs={[
            { value: 'lines', label: 'Count', content: table },
            ...(option('stock.remote_count_links') && mayInvite
              ? [
                  {
                    value: 'remote',
                    label: 'Remote counters',
                    content: <RemoteCountLinks stocktake={stocktake} />,
                  },
                ]
              : []),
            {
              value: 'photo',
              label: 'Capture from photo',
              content: (
                <PhotoCount
                  stocktake={stocktake}
                  lines={lines ?? []}
                  counting={counting}
                  askWhen={when.ofPaper}
                />
              ),
            },
          ]}
        />
      ) : (
        table
      )}
      {second && <WhereCounted {...second.about} onAnswer={second.answer} />}
      {when.dialog}
      {dialog === 'post' && (
        <PostStocktake
          stocktake={stocktake}
          figures={figures}
          isBlind={isBlind}
          isBarred={
            option('stock.count_approval') &&
            (stocktake.counted_by === userId ||
              (lines ?? []).some((line) => line.counted_qty !== null && line.counted_by === userId))
          }
          saveAll={saveAll}
          onClose={() => setDialog(null)}
        />
      )}
      {dialog === 'cancel' && (
        <CancelStocktake stocktake={stocktake} onClose={() => setDialog(null)} onCancelled={onClose} />
      )}
    </>
  )
}

interface FiguresProps {
  figures: CountFigures
  isOpen: boolean
  isBlind: boolean
}

function Figures({ figures, isOpen, isBlind }: FiguresProps) {
  const { total, uncounted, percent } = figures
  return (
    <div className="grid gap-2">
      {/* Who counts with a phone in his hand wants to see the shelf's lines. */}
      <div className={isOpen ? 'max-sm:hidden' : undefined}>
        <StatRow>
          <StatCard label="Total Items" value={count(total)} />
          <StatCard label="Counted" value={count(figures.counted)} sub={`of ${counted(total, 'item')}`} />
          <StatCard label="Uncounted" value={count(uncounted)} sub={`${percent}% counted`} />
          {/* They would tell whoever types until they fall to nothing how much there should be. */}
          {!isBlind && (
            <>
              <StatCard label="With Variance" value={count(figures.variance)} sub="counted items" />
              <StatCard
                label="Variance Value"
                value={<Difference value={figures.varianceValue} format={money} />}
                sub="at cost"
              />
            </>
          )}
        </StatRow>
      </div>
      <Progress label="Counted" value={figures.counted} max={total} />
      {isOpen && uncounted > 0 && (
        <p className="text-muted-foreground text-xs">
          {`${counted(uncounted, 'item')} still ${uncounted === 1 ? 'needs' : 'need'} a counted quantity before this stocktake can be completed.`}
        </p>
      )}
    </div>
  )
}
