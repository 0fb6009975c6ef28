/*
 * Shows the blocks of a slip template as a list in which they can be edited, moved, removed and
 * added. The blocks belong to the parent: each change leaves as a new array through onChange, and
 * the list shows it once the parent has passed it back. The controls of a block depend on its type
 * and report only the fields they alter, which are merged into a copy of the block. After a
 * removal or an addition the focus is set by position, once the new list is on the page.
 */
import { ArrowDown, ArrowUp, X } from 'lucide-react'
import { type ReactNode, type Ref, useId, useRef } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select, type SelectOption } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import type { TemplateBlock } from '../templates/slipTemplates'
import { newBlock, PALETTE } from './slipDesign'

interface BlockListProps {
  id: string
  blocks: readonly TemplateBlock[]
  /**
   * Gets the whole list each time, in a new array. The one in blocks is readonly and is left as it
   * was.
   */
  onChange: (blocks: TemplateBlock[]) => void
  /** What a field can name. */
  fields: readonly string[]
  /** Gets the focus where Save complains of the blocks: it can only miss the items. */
  missingRef: Ref<HTMLButtonElement>
}

export function BlockList({ id, blocks, onChange, fields, missingRef }: BlockListProps) {
  const list = useRef<HTMLOListElement>(null)
  // Ties the inputs for field keys to the datalist below. The id is unique to this instance, so
  // two lists on one page don't share suggestions.
  const names = useId()

  /** The button that was pressed may be gone, or stand for another block now. */
  const focusBlock = (place: number) =>
    requestAnimationFrame(() => {
      // Read in the next frame, when the list has been rendered with the change. The children
      // stand in the order of the blocks, so a place is an index here too. At -1 there is no
      // child, and the focus is left alone.
      const block = list.current?.children[place]
      // A block without an input gets the focus on its first enabled button. Move up is disabled
      // on the first block and couldn't take it.
      const control = block?.querySelector<HTMLElement>('input') ?? block?.querySelector('button:enabled')
      if (control instanceof HTMLElement) control.focus()
    })
  // The inner splice runs first, so the block is put into a list that is already one shorter. With
  // a, b, c, move(0, 1) leaves b, c and then b, a, c. The disabled buttons at both ends keep the
  // target within the list.
  function move(from: number, to: number) {
    const moved = [...blocks]
    moved.splice(to, 0, ...moved.splice(from, 1))
    onChange(moved)
  }

  return (
    <div>
      <datalist id={names}>
        {fields.map((name) => (
          <option key={name} value={name} />
        ))}
      </datalist>
      <ol
        ref={list}
        id={id}
        aria-label="Blocks"
        className="relative max-h-[36rem] divide-y overflow-y-auto border-y max-lg:max-h-none"
      >
        {blocks.map((block, place) => (
          <li key={block.id} aria-label={`Block ${place + 1}, ${block.type}`} className="grid gap-2 py-3">
            <div className="flex items-center gap-1">
              <span className="mr-auto font-semibold text-xs">{block.type.toUpperCase()}</span>
              <BlockButton
                label="Move up"
                disabled={place === 0}
                icon={<ArrowUp />}
                onClick={() => move(place, place - 1)}
              />
              <BlockButton
                label="Move down"
                disabled={place === blocks.length - 1}
                icon={<ArrowDown />}
                onClick={() => move(place, place + 1)}
              />
              <BlockButton
                label="Remove"
                icon={<X />}
                onClick={() => {
                  // Compared by identity, as is the change of a block further down, so exactly the
                  // object that was rendered is meant.
                  onChange(blocks.filter((each) => each !== block))
                  // blocks is still the old list here, so length - 2 is the last place of the new
                  // one. Of three blocks, removing the third gives min(2, 1) = 1, the new last
                  // one; removing the first gives 0, the block that has moved up. Removing the
                  // only one gives -1, and nothing is focused.
                  focusBlock(Math.min(place, blocks.length - 2))
                }}
              />
            </div>
            <BlockFields
              block={block}
              names={names}
              change={(changes) =>
                onChange(
                  blocks.map((each) => (each === block ? ({ ...each, ...changes } as TemplateBlock) : each)),
                )
              }
            />
          </li>
        ))}
      </ol>
      <div className="mt-4 flex flex-wrap items-center gap-2">
        <span className="text-muted-foreground text-xs">Add block:</span>
        {PALETTE.map(([label, block]) => (
          <Button
            key={label}
            ref={block.type === 'items' ? missingRef : undefined}
            variant="outline"
            size="sm"
            onClick={() => {
              onChange([...blocks, newBlock(block)])
              // The old length is the place of the block that was just appended.
              focusBlock(blocks.length)
            }}
          >
            {label}
          </Button>
        ))}
      </div>
    </div>
  )
}

/**
 * The button shows nothing but an icon, so the label is its only name for screen readers and
 * tests.
 */
function BlockButton(props: { label: string; icon: ReactNode; disabled?: boolean; onClick: () => void }) {
  const { label, icon, ...button } = props
  return (
    <Button variant="ghost" size="icon" aria-label={label} className="text-muted-foreground" {...button}>
      {icon}
    </Button>
  )
}

/**
 * Picks the member of the union that has this type, so that controls can ask for the blocks they
 * know how to edit.
 */
type OfType<Type extends TemplateBlock['type']> = Extract<TemplateBlock, { type: Type }>
type StyledBlock = OfType<'text'> | OfType<'field'>

/**
 * change takes only the fields that differ, and BlockList lays them over the block. Being a plain
 * object, it isn't checked against the block's type: a misspelt name would be stored as an extra
 * field without a compiler error.
 */
interface FieldsProps<Block> {
  block: Block
  change: (changes: object) => void
  names: string
}

/**
 * Fields that a block lacks are shown with a default, which isn't written into the block until
 * somebody changes the control. The defaults here should therefore agree with what is printed for
 * a missing field.
 */
function BlockFields({ block, change, names }: FieldsProps<TemplateBlock>) {
  switch (block.type) {
    case 'text':
      return (
        <>
          <Input
            aria-label="Text"
            placeholder="Text content"
            value={block.text ?? ''}
            onValueChange={(text) => change({ text })}
          />
          <StyleControls block={block} change={change} />
        </>
      )
    case 'field':
      return (
        <>
          <Pair>
            <Input
              aria-label="Field"
              placeholder="field key (e.g. tableNumber)"
              list={names}
              value={block.field ?? ''}
              onValueChange={(field) => change({ field })}
            />
            <Input
              aria-label="Label"
              placeholder="optional label prefix"
              value={block.label ?? ''}
              onValueChange={(label) => change({ label })}
            />
          </Pair>
          <StyleControls block={block} change={change} />
        </>
      )
    // Whatever isn't '=' is shown as dashes, a missing character included.
    case 'separator':
      return (
        <Select
          aria-label="Character"
          className="w-40"
          options={LINES}
          value={block.char === '=' ? '=' : '-'}
          onValueChange={(char) => change({ char })}
        />
      )
    // The handler limits the number itself, besides the min and max of the field: 0 becomes 1, and
    // 25 becomes 10.
    case 'spacer':
      return (
        <Field label="Lines:" className="w-24">
          {(field) => (
            <NumberField
              {...field}
              decimals={0}
              min={1}
              max={MOST_LINES}
              value={block.lines ?? 1}
              onValueChange={(lines) => change({ lines: Math.min(lines || 1, MOST_LINES) })}
            />
          )}
        </Field>
      )
    // The left side is text that is typed in, the right one names a field, so only the right one
    // offers the known names.
    case 'row':
      return (
        <>
          <Pair>
            <Input
              aria-label="Left"
              placeholder="Left label"
              value={block.left ?? ''}
              onValueChange={(left) => change({ left })}
            />
            <Input
              aria-label="Right"
              placeholder="Right (field key)"
              list={names}
              value={block.right ?? ''}
              onValueChange={(right) => change({ right })}
            />
          </Pair>
          <Toggle label="Bold" on={block.bold ?? false} onChange={(bold) => change({ bold })} />
        </>
      )
    // These three count as on when the block doesn't mention them, unlike bold and upper in the
    // other blocks, which count as off.
    case 'items':
      return (
        <div className="flex flex-wrap gap-x-5 gap-y-2">
          <Toggle
            label="Modifiers"
            on={block.showModifiers ?? true}
            onChange={(showModifiers) => change({ showModifiers })}
          />
          <Toggle
            label="Notes"
            on={block.showNotes ?? true}
            onChange={(showNotes) => change({ showNotes })}
          />
          <Toggle label="UPPERCASE" on={block.upper ?? true} onChange={(upper) => change({ upper })} />
        </div>
      )
    case 'cut':
      return <p className="text-muted-foreground text-xs">Cut command auto-appended at print time.</p>
    // A type without controls here still gets its heading and its buttons, so it can be moved and
    // removed.
    default:
      return null
  }
}

/**
 * This and the options below stand after the component that reads them. That works because it
 * reads them when it renders, after the module has loaded.
 */
const MOST_LINES = 10

const LINES: SelectOption[] = [
  { value: '-', label: 'Dashes' },
  { value: '=', label: 'Double' },
]

const SIDES: SelectOption[] = [
  { value: 'left', label: 'Left' },
  { value: 'center', label: 'Center' },
  { value: 'right', label: 'Right' },
]

const SIZES: SelectOption[] = [
  { value: 'normal', label: 'Normal' },
  { value: 'large', label: 'Large (2×)' },
  { value: 'xlarge', label: 'XL (3×)' },
]

const Pair = ({ children }: { children: ReactNode }) => (
  <div className="grid grid-cols-1 gap-2 sm:grid-cols-2">{children}</div>
)

/**
 * Serves text and field blocks, which share these four settings. It needs no names, as nothing in
 * it refers to a field.
 */
function StyleControls({ block, change }: Omit<FieldsProps<StyledBlock>, 'names'>) {
  const { align = 'left', size = 'normal', bold = false, upper = false } = block
  return (
    <div className="flex flex-wrap items-center gap-x-5 gap-y-2">
      <Select
        aria-label="Alignment"
        className="w-28"
        options={SIDES}
        value={align}
        onValueChange={(align) => change({ align })}
      />
      <Select
        aria-label="Size"
        className="w-36"
        options={SIZES}
        value={size}
        onValueChange={(size) => change({ size })}
      />
      <Toggle label="Bold" on={bold} onChange={(bold) => change({ bold })} />
      <Toggle label="UPPER" on={upper} onChange={(upper) => change({ upper })} />
    </div>
  )
}

/**
 * Keeps no state of its own: the switch shows what the block says, and moves only when the change
 * has come back through the parent.
 */
function Toggle({ label, on, onChange }: { label: string; on: boolean; onChange: (on: boolean) => void }) {
  return (
    <Field inline label={label}>
      {(field) => <Switch {...field} checked={on} onCheckedChange={onChange} />}
    </Field>
  )
}
