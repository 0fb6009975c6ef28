import { useQuery } from '@tanstack/react-query'
import { Boxes, Dices, type LucideIcon, PackageSearch, Tags } from 'lucide-react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { RadioGroup, RadioItem } from '@/ui/fields/RadioGroup'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { categoriesQuery, type NewStocktakeRequest, type ScopeType } from './stocktakes'

const SCOPES: { value: ScopeType; icon: LucideIcon; title: string; description: string }[] = [
  {
    value: 'complete',
    icon: Boxes,
    title: 'Complete stocktake',
    description: 'All active products at this branch. Use for a full physical count.',
  },
  {
    value: 'by_category',
    icon: Tags,
    title: 'By category',
    description: 'Pick one or more product categories. Everything else keeps its current system quantity.',
  },
  {
    value: 'single_item',
    icon: PackageSearch,
    title: 'Single item',
    description: 'Correct one specific product without opening a full count.',
  },
  {
    value: 'random_sample',
    icon: Dices,
    title: 'Random sample',
    description: 'Spot-check a random selection of products — great for loss control.',
  },
]

const LARGEST_SAMPLE = 500

export function isScopeChosen(request: NewStocktakeRequest): boolean {
  const { branchId, scopeType, categories, productId, sampleSize } = request
  const isChosen: Record<ScopeType, boolean> = {
    complete: true,
    by_category: categories.length > 0,
    single_item: Boolean(productId),
    random_sample: Number.isInteger(sampleSize) && sampleSize >= 1 && sampleSize <= LARGEST_SAMPLE,
  }
  return branchId !== '' && isChosen[scopeType]
}

interface CountScopeProps {
  request: NewStocktakeRequest
  onChange: (changes: Partial<NewStocktakeRequest>) => void
}

export function CountScope({ request, onChange }: CountScopeProps) {
  const { scopeType, branchId, productId, sampleSize } = request
  return (
    <>
      <RadioGroup
        aria-label="What are we counting?"
        className="grid gap-2 sm:grid-cols-2"
        value={scopeType}
        onValueChange={(next) => onChange({ scopeType: next as ScopeType })}
      >
        {SCOPES.map(({ value, icon: Icon, title, description }) => (
          <RadioItem
            key={value}
            value={value}
            hint={description}
            className="cursor-pointer rounded-md border p-3 has-data-[state=checked]:border-primary has-data-[state=checked]:bg-primary/5"
          >
            <span className="flex items-center gap-2 font-medium">
              <Icon aria-hidden className="size-4 text-muted-foreground" />
              {title}
            </span>
          </RadioItem>
        ))}
      </RadioGroup>
      {scopeType === 'by_category' && branchId && <Categories request={request} onChange={onChange} />}
      {scopeType === 'single_item' && (
        <Field label="Find the product" hint={productId ? 'Selected. Continue to next step.' : undefined}>
          {(aria) => (
            <ProductSelect
              {...aria}
              placeholder="Product name or SKU"
              value={productId}
              onValueChange={(id) => onChange({ productId: id || null })}
            />
          )}
        </Field>
      )}
      {scopeType === 'random_sample' && (
        <Field
          label="Sample size"
          hint={`We'll pick ${sampleSize} random active products from this branch. Use small samples (10–30) for a quick spot-check.`}
        >
          {(aria) => (
            <NumberField
              {...aria}
              className="w-32"
              decimals={0}
              min={1}
              max={LARGEST_SAMPLE}
              value={sampleSize}
              onValueChange={(size) => onChange({ sampleSize: size ?? 0 })}
            />
          )}
        </Field>
      )}
    </>
  )
}

function Categories({ request: { branchId, categories: chosen }, onChange }: CountScopeProps) {
  const { data: categories, error, refetch } = useQuery(categoriesQuery(branchId))
  const toggle = (category: string) =>
    onChange({
      categories: chosen.includes(category)
        ? chosen.filter((each) => each !== category)
        : [...chosen, category],
    })
  if (error) return <LoadError what="The categories" error={error} onRetry={refetch} />
  return (
    <fieldset>
      <legend className="mb-2 font-medium">Choose categories</legend>
      {!categories && <Skeleton className="h-control-sm" />}
      {categories?.length === 0 && (
        <p className="text-muted-foreground">No categories found for this branch.</p>
      )}
      <div className="flex flex-wrap gap-2">
        {categories?.map((category) => (
          <Button
            key={category}
            size="sm"
            variant={chosen.includes(category) ? 'default' : 'outline'}
            aria-pressed={chosen.includes(category)}
            onClick={() => toggle(category)}
          >
            {category}
          </Button>
        ))}
      </div>
    </fieldset>
  )
}
