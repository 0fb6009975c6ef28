/*
 * Shows the tiles of one view at a time (a department, the unassigned products or all items) on a
 * preview board, and lets whoever may change the layout rearrange them. The outer component holds
 * the chosen view and the look of the preview. The inner one reads the tiles of that view, puts
 * them in order and holds the selection. Single moves from the board, the foot bar and the
 * properties panel share one function, and it and the whole arrangements both end in the function
 * that useArranging returns. The inner component is keyed by the view, so a selection ends when
 * another view is opened.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, ArrowRight } from 'lucide-react'
import { useMemo, useState } from 'react'
import { sortCatalogue } from '@/terminal/catalogue/catalogueView'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { confirm } from '@/ui/layers/confirm'
import { EmptyState } from '@/ui/page/EmptyState'
import { FootBar } from '@/ui/page/FootBar'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { LABEL_SIZES } from '../buttons/buttonIcons'
import { useProductLooks } from '../grid/useProductLooks'
import { departmentChoices, inTree, productsIn } from './departmentList'
import { ALL_ITEMS, type Department, tilesQuery, UNASSIGNED, type View } from './posLayout'
import { SidePanel, useHasRoom } from './SidePanel'
import { type Preview, TileBoard } from './TileBoard'
import { TileProperties } from './TileProperties'
import { byDepartment, byName, type Rearrange, toPlace } from './tileOrder'
import { useArranging } from './useArranging'

interface ButtonLayoutProps {
  tenantId: string
  branchId: string
  departments: readonly Department[]
  /**
   * Keyed by department id. The null key holds the products that have no department.
   */
  counts: ReadonlyMap<string | null, number>
  mayChange: boolean
}

/** The tiles of one department at a time, as a till opens it. */
export function ButtonLayout(props: ButtonLayoutProps) {
  const { departments, counts } = props
  const isPhone = useMediaQuery(PHONE)
  const [chosen, setChosen] = useState<View | null>(null)
  // The media query decides only the starting value. React ignores the argument of useState after
  // the first render, so a window that is resized later keeps the preview it has.
  const [preview, setPreview] = useState<Preview>(isPhone ? ON_PHONE : AS_ON_TILLS)
  // The first top department, in the order given, for which productsIn counts something. With two
  // top departments of 0 and 12 products, the second one opens.
  const first = departments.find(({ id, parent_id }) => !parent_id && productsIn(departments, id, counts) > 0)
  // Derived on each render, not stored. Until someone picks a view it follows the departments and
  // counts, and may shift when they are read again. After a pick it stays. If no top department
  // has products, it is ALL_ITEMS.
  const view = chosen ?? first?.id ?? ALL_ITEMS
  // The two views that are not departments come last. counts has no null key when every product
  // has a department, hence the 0.
  const views = [
    ...departmentChoices(departments).map((choice) => ({
      ...choice,
      note: String(productsIn(departments, choice.value, counts)),
    })),
    { value: UNASSIGNED, label: 'Unassigned', note: String(counts.get(null) ?? 0) },
    { value: ALL_ITEMS, label: 'All Items' },
  ]
  // The preview is kept here, above the keyed Tiles, so columns, text size and images survive a
  // change of department. The slider holds the columns between 3 and 10, and its value arrives as
  // text, hence Number.
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap items-end gap-x-6 gap-y-3">
        <Field label="Department" className="w-56 max-sm:w-full">
          {(aria) => <SearchSelect {...aria} options={views} value={view} onValueChange={setChosen} />}
        </Field>
        <Field label={`Columns: ${preview.columns}`} className="w-36">
          {(aria) => (
            <input
              {...aria}
              type="range"
              min={3}
              max={10}
              className="h-control accent-foreground"
              value={preview.columns}
              onChange={({ target }) => setPreview({ ...preview, columns: Number(target.value) })}
            />
          )}
        </Field>
        <Field label="Text" className="w-28">
          {(aria) => (
            <Select
              {...aria}
              options={LABEL_SIZES}
              value={preview.label}
              onValueChange={(label) => setPreview({ ...preview, label })}
            />
          )}
        </Field>
        <Field label="Images" inline className="h-control">
          {(aria) => (
            <Switch
              {...aria}
              checked={preview.hasImages}
              onCheckedChange={(hasImages) => setPreview({ ...preview, hasImages })}
            />
          )}
        </Field>
      </div>
      <Tiles key={view} {...props} view={view} preview={preview} />
    </div>
  )
}

/** On those with a wide screen. */
const AS_ON_TILLS: Preview = { columns: 5, label: 'medium', hasImages: true }
/**
 * Three columns is also the least that the slider allows.
 */
const ON_PHONE: Preview = { columns: 3, label: 'small', hasImages: true }

/**
 * A button that rearranges all tiles of the view at once, after a question.
 */
interface WholeArrangement {
  title: string
  /**
   * Labels both the button and the agreeing choice in the question. It is also the React key of
   * the button, so no two arrangements may share it.
   */
  action: string
  /**
   * Passed on with the rearrangement. Single moves pass no such text.
   */
  done: string
  rearrange: Rearrange
}

/**
 * Depends on the departments because the second arrangement needs their order: it takes them as
 * inTree lists them, which is also how the hierarchy tab draws them.
 */
const wholeArrangements = (departments: readonly Department[]): WholeArrangement[] => [
  { title: 'Sort these tiles A–Z?', action: 'Sort A–Z', done: 'Sorted A–Z', rearrange: byName },
  {
    title: 'Arrange these tiles by department and category?',
    action: 'Auto-arrange',
    done: 'Auto-arranged by category',
    rearrange: byDepartment(inTree(departments).map(({ department }) => department)),
  },
]

interface TilesProps extends ButtonLayoutProps {
  view: View
  preview: Preview
}

/**
 * The same query object goes to useQuery and to useArranging, which ties a rearrangement to the
 * very list that is shown here.
 */
function Tiles(props: TilesProps) {
  const { tenantId, branchId, departments, mayChange, view, preview } = props
  const query = tilesQuery(branchId, departments, view)
  const { data, error, refetch } = useQuery(query)
  // Stays undefined until there is data, which the loading branch below relies on. An empty list
  // is still a list and passes through. The sort runs again only when the query yields new data.
  const tiles = useMemo(() => data && sortCatalogue(data, 'manual'), [data])
  const arrange = useArranging(branchId, query)
  const lookOf = useProductLooks(tenantId, branchId)
  const hasRoom = useHasRoom()
  // An id and not a position, so the same tile stays selected when it or its neighbours move.
  const [selected, select] = useState<string | null>(null)
  // Counts only where there is no room beside the board. There a selected tile brings up the foot
  // bar first, and its Edit button opens the panel.
  const [isOpen, setOpen] = useState(false)
  // Gives -1 while the tiles load, when nothing is selected, and when the selected tile is no
  // longer in this view. Reading index -1 gives undefined, so tile is then absent and the panel
  // and foot bar go with it. With tiles a, b, c and b selected, place is 1.
  const place = tiles?.findIndex(({ id }) => id === selected) ?? -1
  const tile = tiles?.[place]
  // The index counts from 0 within this view. The foot bar passes place - 1 or place + 1 and
  // disables its buttons at either end, so of four tiles it asks for 0 to 3 only.
  const move = (id: string, index: number) => arrange(toPlace(id, index))

  // Nothing is touched until the question is answered with yes, since this replaces the place of
  // every tile in the view and not of just one.
  async function arrangeAll({ title, action, done, rearrange }: WholeArrangement) {
    const isAgreed = await confirm({ title, consequence: 'The places that they have now are lost.', action })
    if (isAgreed) arrange(rearrange, done)
  }

  // The error is looked at only when there are no tiles. If a later reading fails, the tiles
  // already read stay on screen.
  if (!tiles) {
    if (error) return <LoadError what="The tiles" error={error} onRetry={refetch} />
    return <Skeleton role="status" aria-label="Loading tiles" className="h-96 max-w-[758px] rounded-md" />
  }
  // Has to follow the check above: only here is an empty list known to be an answer and not a list
  // still on its way.
  if (tiles.length === 0) {
    return <EmptyState title="No products here" description="This store sells nothing of this department." />
  }
  // Without mayChange the board gets no onMove, and the buttons, panel and foot bar are left out.
  // A tile can still be selected, but that opens nothing. TileProperties is keyed by the tile, so
  // what was being typed for one tile is not carried over to the next.
  return (
    <div className="grid grid-cols-1 items-start gap-x-12 gap-y-4 xl:grid-cols-[minmax(0,1fr)_17rem]">
      <div className="grid grid-cols-1 gap-4">
        {mayChange && (
          <div className="flex gap-2">
            {wholeArrangements(departments).map((whole) => (
              <Button key={whole.action} variant="outline" onClick={() => void arrangeAll(whole)}>
                {whole.action}
              </Button>
            ))}
          </div>
        )}
        <TileBoard
          tenantId={tenantId}
          branchId={branchId}
          tiles={tiles}
          preview={preview}
          selected={selected}
          onSelect={({ id }) => select(id)}
          onMove={mayChange ? move : undefined}
        />
      </div>
      {mayChange && (
        <SidePanel
          title="Button Properties"
          hint="Click a button to edit its appearance"
          isOpen={tile !== undefined && (hasRoom || isOpen)}
          onClose={() => setOpen(false)}
        >
          {tile && (
            <TileProperties
              key={tile.id}
              tile={tile}
              look={lookOf(tile)}
              place={place}
              tileCount={tiles.length}
              departments={departments}
              onMove={move}
            />
          )}
        </SidePanel>
      )}
      {mayChange && tile && !hasRoom && (
        <FootBar className="-mx-4 lg:-mx-6 max-sm:mx-0">
          <p className="mr-auto min-w-0 truncate font-semibold">{tile.product.name}</p>
          <Button
            variant="outline"
            size="icon"
            aria-label="One place earlier"
            disabled={place === 0}
            onClick={() => move(tile.id, place - 1)}
          >
            <ArrowLeft />
          </Button>
          <Button
            variant="outline"
            size="icon"
            aria-label="One place later"
            disabled={place === tiles.length - 1}
            onClick={() => move(tile.id, place + 1)}
          >
            <ArrowRight />
          </Button>
          <Button variant="outline" onClick={() => setOpen(true)}>
            Edit
          </Button>
        </FootBar>
      )}
    </div>
  )
}
