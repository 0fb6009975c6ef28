import { counted } from '@/shared/counted'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Badge } from '@/ui/figures/Badge'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'
import { FootBar } from '@/ui/page/FootBar'
import { PageHeader } from '@/ui/page/PageHeader'
import { type MenuScanResult, selectedOf } from './menuScan'
import { ProductLines } from './ProductLines'

interface MenuReviewProps {
  menu: MenuScanResult
  onChange: (menu: MenuScanResult) => void
  onCancel: () => void
  onImport: () => void
}

const SECTIONS = ['departments', 'products', 'modifier_groups']

export function MenuReview({ menu, onChange, onCancel, onImport }: MenuReviewProps) {
  const { departments, products, modifier_groups: choices } = menu
  const chosen = selectedOf(products)
  const department = selectedOf(departments).length
  const modifier = selectedOf(choices).length

  function tick<Key extends 'departments' | 'modifier_groups'>(key: Key, id: string, selected: boolean) {
    onChange({ ...menu, [key]: menu[key].map((item) => (item.id === id ? { ...item, selected } : item)) })
  }

  return (
    <>
      <PageHeader
        title="AI Menu Scanner"
        subtitle={[
          counted(department, 'Department'),
          counted(chosen.length, 'Product'),
          counted(modifier, 'Modifier Group'),
        ].join(' · ')}
      />
      <Accordion type="multiple" defaultValue={SECTIONS} className="border-t">
        <AccordionItem value="departments">
          <AccordionTrigger>Departments ({departments.length})</AccordionTrigger>
          <AccordionContent className="grid gap-3">
            {departments.map(({ id, name, selected, sub_departments: minors = [] }) => (
              <Ticked
                key={id}
                name={name}
                selected={selected}
                onTick={(next) => tick('departments', id, next)}
                chips={minors.map((minor) => minor.name)}
              />
            ))}
          </AccordionContent>
        </AccordionItem>
        <AccordionItem value="products">
          <AccordionTrigger>Products ({products.length})</AccordionTrigger>
          <AccordionContent>
            <ProductLines products={products} onChange={(next) => onChange({ ...menu, products: next })} />
          </AccordionContent>
        </AccordionItem>
        <AccordionItem value="modifier_groups">
          <AccordionTrigger>Modifier Groups ({choices.length})</AccordionTrigger>
          <AccordionContent className="grid gap-3">
            {choices.length === 0 && (
              <p className="text-muted-foreground">No modifiers detected in this menu</p>
            )}
            {choices.map((group) => (
              <Ticked
                key={group.id}
                name={group.name}
                selected={group.selected}
                onTick={(next) => tick('modifier_groups', group.id, next)}
                facts={[group.is_required && 'Required', group.max_select && `Max: ${group.max_select}`]}
                chips={group.options.map(({ name, price_adjustment: more = 0 }) =>
                  more > 0 ? `${name} +${money(more)}` : name,
                )}
                note={group.applies_to?.length ? `Applies to: ${group.applies_to.join(', ')}` : undefined}
              />
            ))}
          </AccordionContent>
        </AccordionItem>
      </Accordion>
      <FootBar className="justify-end">
        <Button variant="outline" onClick={onCancel}>
          Cancel
        </Button>
        <Button disabled={chosen.length === 0 || chosen.some(({ name }) => !name.trim())} onClick={onImport}>
          Import {chosen.length} Products
          <span className="-ml-2 max-sm:hidden">
            , {department} Departments, {modifier} Modifiers
          </span>
        </Button>
      </FootBar>
    </>
  )
}

interface TickedProps {
  name: string
  selected: boolean
  onTick: (selected: boolean) => void
  facts?: (string | number | false | undefined)[]
  chips: readonly string[]
  note?: string
}

function Ticked({ name, selected, onTick, facts = [], chips, note }: TickedProps) {
  return (
    <div className="flex items-start gap-2.5 px-0.5">
      <Checkbox
        aria-label={name}
        className="mt-0.5"
        checked={selected}
        onCheckedChange={(next) => onTick(next === true)}
      />
      <div className="grid min-w-0 gap-1">
        <div className="flex flex-wrap items-center gap-1.5">
          <span className="font-medium">{name}</span>
          {facts.map(
            (fact) =>
              fact && (
                <span key={fact} className="text-muted-foreground">
                  {fact}
                </span>
              ),
          )}
        </div>
        <div className="flex flex-wrap gap-1.5">
          {[...new Set(chips)].map((chip) => (
            <Badge key={chip} variant="secondary">
              {chip}
            </Badge>
          ))}
        </div>
        {note && <p className="text-muted-foreground text-xs">{note}</p>}
      </div>
    </div>
  )
}
