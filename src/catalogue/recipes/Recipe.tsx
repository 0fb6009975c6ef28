import { History, Plus, Save } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { newId } from '@/shared/ids'
import { difference, money, percent } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { State } from '@/ui/figures/State'
import { useCard } from '@/ui/ground'
import { EmptyState } from '@/ui/page/EmptyState'
import { FactRow } from '@/ui/page/Facts'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { AddComponent } from './AddComponent'
import { CloneRecipe } from './CloneRecipe'
import { RecipeLines } from './RecipeLines'
import { type RecipeFigures, recipeCost, recipeFigures } from './recipeCosts'
import { type BookLine, type RecipeBook, type RecipeProduct, withDraft } from './recipes'
import { saveVersion } from './recipeVersions'
import { VersionHistory } from './VersionHistory'

export type EditGuard = Pick<ReturnType<typeof useHqEditGuard>, 'canEdit' | 'guard'>

interface RecipeProps extends EditGuard {
  tenantId: string
  product: RecipeProduct
  book: RecipeBook
  /** The share of the price that shall be left, in per cent. */
  target: number | null
  onTarget: (target: number | null) => void
}

/** What a product is made of, and what that costs with every key that is typed. */
export function Recipe({ tenantId, product, book, target, onTarget, canEdit, guard }: RecipeProps) {
  const [draft, setDraft] = useState<BookLine | null>(null)
  const [opened, setOpened] = useState<'add' | 'versions' | null>(null)
  const [versionId, setVersionId] = useState(newId)
  const typed = useMemo(() => withDraft(book, draft), [book, draft])
  const lines = book.recipes.get(product.id) ?? []
  const figuresOf = ({ recipes }: RecipeBook) =>
    recipeFigures(product, recipeCost(product.id, recipes), target ?? 0)
  const version = useSave(saveVersion, {
    success: (number) => ({ title: 'Version saved', description: `Version ${number} created` }),
    failure: 'Error saving version',
    refresh: ['recipe_versions'],
    onSaved: () => setVersionId(newId()),
  })

  function keepVersion() {
    const { recipes } = book
    version.mutate({
      id: versionId,
      tenantId,
      productId: product.id,
      lines,
      recipes,
      figures: figuresOf(book),
    })
  }

  return (
    <section className={cn('grid gap-4', useCard())}>
      <div className="flex flex-wrap items-center gap-2">
        <h2 className="wrap-anywhere mr-auto font-semibold text-base max-sm:basis-full">
          Recipe: {product.name}
        </h2>
        <Button variant="outline" onClick={() => setOpened('versions')}>
          <History /> Versions
        </Button>
        <Button
          variant="outline"
          disabled={!canEdit || lines.length === 0 || version.isPending}
          onClick={() => guard('Save new recipe version', keepVersion)}
        >
          <Save /> Save Version
        </Button>
        <Button disabled={!canEdit} onClick={() => setOpened('add')}>
          <Plus /> Add
        </Button>
      </div>
      <Figures figures={figuresOf(typed)} target={target} onTarget={onTarget} />
      {lines.length === 0 ? (
        <EmptyState
          title="No components added yet."
          description={canEdit ? 'Click "Add" to build this recipe.' : undefined}
        />
      ) : (
        <>
          <RecipeLines
            lines={lines}
            typed={typed}
            onDraft={setDraft}
            total={recipeCost(product.id, typed.recipes)}
            canEdit={canEdit}
            guard={guard}
          />
          <CloneRecipe product={product} book={book} canEdit={canEdit} guard={guard} />
        </>
      )}
      <FormDialog open={opened === 'add'} onClose={() => setOpened(null)} className="sm:max-w-4xl">
        <AddComponent tenantId={tenantId} product={product} book={book} guard={guard} />
      </FormDialog>
      <VersionHistory product={product} open={opened === 'versions'} onClose={() => setOpened(null)} />
    </section>
  )
}

interface FiguresProps extends Pick<RecipeProps, 'target' | 'onTarget'> {
  figures: RecipeFigures
}

function Figures({ figures, target, onTarget }: FiguresProps) {
  const { sellPrice, cost, margin, grossProfit, withoutVat, variance, suggestedPrice } = figures
  const share = percent(grossProfit)
  return (
    <div className="grid gap-3">
      <FactRow
        facts={[
          { label: 'Sell', value: money(sellPrice) },
          { label: 'Cost', value: money(cost) },
          { label: 'Margin', value: money(margin) },
          {
            label: 'GP',
            value: variance < 0 ? <State needs="soon">{share}</State> : share,
          },
          { label: 'Without VAT', value: percent(withoutVat) },
          {
            label: 'Var',
            value: variance < 0 ? <State needs="soon">{difference(variance)}</State> : difference(variance),
          },
        ]}
      />
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        <Field label="Target GP" className="flex items-center gap-2">
          {(aria) => (
            <NumberField
              {...aria}
              className="w-24"
              suffix="%"
              min={0}
              decimals={1}
              trimZeros
              value={target}
              onValueChange={onTarget}
              onBlur={() => target === null && onTarget(0)}
            />
          )}
        </Field>
        {suggestedPrice !== null && (
          <p>
            <span className="text-muted-foreground">Suggested: </span>
            <span className="font-semibold tabular-nums">{money(suggestedPrice)}</span>
          </p>
        )}
      </div>
    </div>
  )
}
