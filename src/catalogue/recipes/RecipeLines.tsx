import { Pencil, Trash2 } from 'lucide-react'
import { type ReactNode, useCallback, useRef, useState } from 'react'
import { OrderArrows } from '@/catalogue/menus/OrderArrows'
import { type Direction, exchangePlaces } from '@/catalogue/menus/order'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { RowMenu } from '@/ui/dataTable/RowMenu'
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from '@/ui/dataTable/Table'
import { Badge } from '@/ui/figures/Badge'
import { Alert } from '@/ui/page/Alert'
import { FormDialog } from '@/ui/record/FormDialog'
import type { RecordFrame } from '@/ui/record/frame'
import { useSave } from '@/ui/record/useSave'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { EditedLine } from './EditedLine'
import { YieldForm } from './IngredientYield'
import { LineCost } from './LineCost'
import type { EditGuard } from './Recipe'
import { type BookLine, lineProblem, type RecipeBook, type RecipeProduct, removeLine } from './recipes'
import { quantityText, takenShortly, takenText, unitCostText } from './recipeTexts'
import { isWeighed } from './recipeUnits'

interface RecipeLinesProps extends EditGuard {
  /** As they are stored. */
  lines: readonly BookLine[]
  /** With what is being typed. */
  typed: RecipeBook
  onDraft: (draft: BookLine | null) => void
  total: number
}

const REFRESHED = ['recipe_items']
const COLUMNS = 11

export function RecipeLines({ lines, typed, onDraft, total, canEdit, guard }: RecipeLinesProps) {
  const [editedId, setEditedId] = useState<string | null>(null)
  const close = useCallback(() => setEditedId(null), [])
  /** Of the line that is being edited: whether what was typed there may go. */
  const edited = useRef<RecordFrame['guard']['current']>(null)
  const removal = useSave(removeLine, { success: 'Component removed', refresh: REFRESHED })
  const exchange = useSave(exchangePlaces, {
    failure: 'The order was not changed',
    refresh: REFRESHED,
  })

  async function edit(id: string) {
    if (!edited.current || (await edited.current())) setEditedId(id)
  }

  function move(line: BookLine, direction: Direction) {
    const neighbour = lines[lines.indexOf(line) + (direction === 'up' ? -1 : 1)]
    // Until the list is read again, a second press would only take the first one back.
    if (!neighbour || exchange.isPending) return
    void guard('Reorder component', () =>
      exchange.mutate({
        _table: 'recipe_items',
        _one: line.id,
        _other: neighbour.id,
        // Cloned lines share the places of those that were there.
        _listed: lines.map(({ id }) => id),
      }),
    )
  }

  const remove = (line: BookLine) => guard('Remove component', () => removal.mutate(line.id))

  const hasSubRecipes = lines.some(({ is_sub_recipe }) => is_sub_recipe)
  return (
    <div className="grid gap-2">
      <LineProblems lines={lines} book={typed} canEdit={canEdit} />
      <Table aria-label="Components">
        <TableHeader>
          <TableRow>
            <TableHead className="w-px max-sm:hidden">#</TableHead>
            <TableHead>Component</TableHead>
            <TableHead className="max-2xl:hidden">SKU</TableHead>
            <TableHead numeric className="max-sm:hidden">
              Qty
            </TableHead>
            <TableHead className="pl-0 max-sm:hidden">Unit</TableHead>
            <TableHead numeric className="max-sm:hidden">
              Waste%
            </TableHead>
            <TableHead numeric className="max-2xl:hidden">
              From Stock
            </TableHead>
            <TableHead numeric className="max-sm:hidden">
              Unit Cost
            </TableHead>
            <TableHead numeric>Line Cost</TableHead>
            <TableHead className="max-2xl:hidden">Notes</TableHead>
            <TableHead className="w-px px-0">
              <span className="sr-only">Actions</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {lines.map((line, place) =>
            line.id === editedId ? (
              <TableRow key={line.id} className="bg-muted/60">
                <TableCell colSpan={COLUMNS} className="py-3">
                  <EditedLine
                    line={line}
                    typed={typed}
                    onDraft={onDraft}
                    guard={guard}
                    leaving={edited}
                    onClose={close}
                  />
                </TableCell>
              </TableRow>
            ) : (
              <Line
                key={line.id}
                line={line}
                place={place}
                isLast={place === lines.length - 1}
                book={typed}
                canEdit={canEdit}
                onEdit={() => void edit(line.id)}
                onMove={(direction) => move(line, direction)}
                onRemove={() => void remove(line)}
              />
            ),
          )}
        </TableBody>
        <TableFooter>
          <TableRow>
            <TableCell className="max-sm:hidden" />
            <TableCell className="whitespace-nowrap">Total Recipe Cost</TableCell>
            <TableCell className="max-2xl:hidden" />
            <TableCell colSpan={4} className="max-sm:hidden" />
            <TableCell className="max-2xl:hidden" />
            <TableCell numeric>{money(total)}</TableCell>
            <TableCell className="max-2xl:hidden" />
            <TableCell />
          </TableRow>
        </TableFooter>
      </Table>
      {hasSubRecipes && (
        <p className="text-muted-foreground text-xs">
          Where a branch makes a sub-recipe in batches, what was made leaves its stock in place of the
          ingredients.
        </p>
      )}
    </div>
  )
}

interface LineProblemsProps extends Pick<EditGuard, 'canEdit'> {
  lines: readonly BookLine[]
  book: RecipeBook
}

/** What the total leaves out. Nothing leaves the shelf for these lines either. */
function LineProblems({ lines, book, canEdit }: LineProblemsProps) {
  const [asked, setAsked] = useState<RecipeProduct | null>(null)
  return (
    <>
      {lines.map((line) => {
        const { component } = line
        const problem = component && lineProblem(line, component, book.recipes)
        if (!problem) return null
        return (
          <Alert
            key={line.id}
            variant="warning"
            actions={
              canEdit &&
              !line.is_sub_recipe &&
              !isWeighed(component) && (
                <Button variant="outline" size="sm" onClick={() => setAsked(component)}>
                  Set Yield
                </Button>
              )
            }
          >
            {problem}
          </Alert>
        )
      })}
      <FormDialog open={asked !== null} onClose={() => setAsked(null)}>
        {asked && <YieldForm product={book.products.get(asked.id) ?? asked} />}
      </FormDialog>
    </>
  )
}

interface LineProps extends Pick<EditGuard, 'canEdit'> {
  line: BookLine
  place: number
  isLast: boolean
  book: RecipeBook
  onEdit: () => void
  onMove: (direction: Direction) => void
  onRemove: () => void
}

function Line({ line, place, isLast, book, canEdit, onEdit, onMove, onRemove }: LineProps) {
  const { component, quantity, waste_factor: waste, notes } = line
  const name = component?.name ?? 'Unknown'
  const amount = `${quantityText(quantity)} ${line.unit ?? ''}`
  const isPhone = useMediaQuery(PHONE)
  return (
    <TableRow>
      <TableCell className="px-0 max-sm:hidden">
        <OrderArrows name={name} place={place} isLast={isLast} disabled={!canEdit} onMove={onMove} />
      </TableCell>
      <TableCell className="wrap-anywhere min-w-32">
        <span className="font-medium">{name}</span>{' '}
        {line.is_sub_recipe && <Badge variant="outline">Sub</Badge>}
        <span className="block text-muted-foreground text-xs">
          <span className="max-sm:hidden 2xl:hidden">{component?.sku}</span>
          <span className="sm:hidden">
            {amount}
            {Number(waste) > 0 && ` + ${waste}% waste`} · takes {takenText(line, book)}
          </span>
          {notes && <span className="2xl:hidden"> · {notes}</span>}
        </span>
      </TableCell>
      <TableCell className="max-2xl:hidden">{component?.sku}</TableCell>
      <TableCell numeric className="max-sm:hidden">
        <span title={`Takes ${takenText(line, book)} from stock`}>{quantityText(quantity)}</span>
      </TableCell>
      <TableCell className="pl-0 max-sm:hidden">{line.unit}</TableCell>
      <TableCell numeric className="max-sm:hidden">
        {Number(waste) > 0 ? `${waste}%` : '-'}
      </TableCell>
      <TableCell className="text-right tabular-nums max-2xl:hidden">
        <span title={takenText(line, book)}>{takenShortly(line, book)}</span>
      </TableCell>
      <TableCell numeric className="max-sm:hidden">
        <UnitCost line={line} book={book} />
      </TableCell>
      <TableCell numeric>
        <LineCost line={line} book={book} />
      </TableCell>
      <TableCell className="wrap-anywhere max-2xl:hidden">{notes || '-'}</TableCell>
      <TableCell className="px-0">
        {isPhone ? (
          <RowMenu
            name={name}
            reachable
            actions={
              canEdit
                ? [
                    { label: 'Edit', onSelect: onEdit },
                    place > 0 && { label: 'Move up', onSelect: () => onMove('up') },
                    !isLast && { label: 'Move down', onSelect: () => onMove('down') },
                    { label: 'Remove', onSelect: onRemove, destructive: true },
                  ]
                : []
            }
          />
        ) : (
          <div className="flex">
            <Act label={`Edit: ${name}`} icon={<Pencil />} disabled={!canEdit} onClick={onEdit} />
            <Act label={`Remove: ${name}`} icon={<Trash2 />} disabled={!canEdit} onClick={onRemove} />
          </div>
        )}
      </TableCell>
    </TableRow>
  )
}

interface ActProps {
  label: string
  icon: ReactNode
  disabled: boolean
  onClick: () => void
}

function Act({ label, icon, ...props }: ActProps) {
  return (
    <Button variant="ghost" size="icon" className="text-muted-foreground" aria-label={label} {...props}>
      {icon}
    </Button>
  )
}

function UnitCost({ line, book }: { line: BookLine; book: RecipeBook }) {
  const { text, from } = unitCostText(line, book)
  return <span title={from}>{text}</span>
}
