/*
 * Reads and stores the layout of kitchen, bar and cash-up slips for a company or one branch, and
 * turns a layout into a sample slip. `readSlipDesign` gives the owner's row and the design to
 * start from, which may be the company's or the default. That row must be handed on to
 * `saveSlipDesign`, which inserts when it is null and otherwise updates it, for a changed layout
 * against the state that was read. Blocks from `PALETTE` carry no id until `newBlock` gives them
 * one.
 */
import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { CHANGED_UNDER_FORM, type Row, RowChangedError, readRow, updateExpected } from '@/core/writes'
import { readRights } from '@/frame/permissions/rightsWatch'
import { newId } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { renderKitchenSlip } from '../kitchen/kitchenSlip'
import { finishKitchenPayload } from '../kitchen/slipPrinter'
import { renderToEscPos } from '../templates/renderToEscPos'
import {
  DEFAULT_SLIP_WIDTH,
  DEFAULT_TEMPLATES,
  type SlipType,
  type TemplateBlock,
} from '../templates/slipTemplates'
import { type DesignOwner, mayDesign } from './designOwner'
import { SAMPLE_CASH_UP, SAMPLE_DRINKS, SAMPLE_FOOD, SAMPLE_ORDER } from './slipSamples'

export const SLIP_NAMES: Record<SlipType, string> = {
  kitchen: 'Kitchen Slip',
  bar: 'Bar Slip',
  cashup: 'Cash-Up Slip',
}

export const WIDTHS = { least: 20, most: 64 }
const OUT_OF_RANGE = `From ${WIDTHS.least} to ${WIDTHS.most}`

/**
 * `z.custom` without a test of its own lets anything through, so only the number of blocks is
 * checked here. An empty list can't be saved, as reading it would bring back the default layout.
 */
const blocks = z
  .array(z.custom<TemplateBlock>())
  .check(z.minLength(1, 'Add a block, or reset to the default layout'))

const slipSchema = z.object({
  blocks,
  paper_width: z.nullable(
    z.number().check(z.gte(WIDTHS.least, OUT_OF_RANGE), z.lte(WIDTHS.most, OUT_OF_RANGE)),
  ),
})

/**
 * `blocks` stands after the spread shape, so that it replaces the looser one from there.
 */
const orderSchema = z.object({
  ...slipSchema.shape,
  blocks: blocks.check(
    z.refine(
      (all) => all.some(({ type }) => type === 'items'),
      'Add the "Items List": without it nobody knows what to prepare',
    ),
  ),
})

export const slipSchemaOf = (type: SlipType) => (type === 'cashup' ? slipSchema : orderSchema)

type Template = Row<'print_document_templates'>

export interface FoundSlip {
  /** Null until somebody has designed one. */
  stored: Template | null
  isStored: boolean
  /** What the owner's branches print now. */
  design: { id: string; blocks: TemplateBlock[]; paper_width: number }
  mayChange: boolean
}

export async function readSlipDesign(owner: DesignOwner, type: SlipType, userId: string): Promise<FoundSlip> {
  const { tenantId, branchId } = owner
  const query = backendClient
    .from('print_document_templates')
    .select()
    .eq('customer_id', tenantId)
    .eq('doc_type', type)
  const ofOwner = branchId
    ? query.or(`branch_id.eq.${branchId},branch_id.is.null`)
    : query.is('branch_id', null)
  const [{ data: rows }, rights] = await Promise.all([ofOwner.throwOnError(), readRights(userId)])
  const stored = rows.find(({ branch_id }) => branch_id === branchId) ?? null
  // A branch with no row of its own has only company rows in this list, so the first of them is
  // what it prints.
  const printed = stored ?? rows[0]
  const blocks = Array.isArray(printed?.blocks) ? (printed.blocks as unknown as TemplateBlock[]) : []
  // A design without blocks loses its width too: the default layout comes with the default width.
  // A stored row still keeps its id then, so that saving updates it.
  return {
    stored,
    isStored: stored !== null,
    design: {
      id: stored?.id ?? newId(),
      // Printers pass over a design without blocks too.
      blocks: blocks.length > 0 ? blocks : [...DEFAULT_TEMPLATES[type]],
      paper_width: (blocks.length > 0 && printed?.paper_width) || DEFAULT_SLIP_WIDTH,
    },
    mayChange: mayDesign(rights, owner),
  }
}

/** The blocks are one value, so that two people who move them at once don't end up with the blocks of both. */
export const saveSlipDesign =
  (owner: DesignOwner, type: SlipType, stored: Template | null) =>
  async ({ id, values, changes }: RecordChange<z.output<typeof slipSchema>>): Promise<unknown> => {
    const design = {
      blocks: values.blocks as unknown as Json,
      paper_width: values.paper_width ?? DEFAULT_SLIP_WIDTH,
    }
    if (!stored) {
      const row = {
        ...design,
        id,
        customer_id: owner.tenantId,
        branch_id: owner.branchId,
        doc_type: type,
        name: SLIP_NAMES[type],
        is_default: true,
      }
      const { error } = await backendClient.from('print_document_templates').insert(row).select('id')
      // PostgreSQL reports a broken unique constraint by this code. The form saw no stored design,
      // so a row that is there now is told as a change made under it.
      if (error?.code === DUPLICATE) throw new RowChangedError(CHANGED_UNDER_FORM)
      if (error) throw error
      return
    }
    const { blocks, ...width } = design
    // Blocks are written only when they were changed, and then against the version that was read.
    // Someone who changes just the width from 42 to 48 sends the width alone, and so leaves blocks
    // that another has moved meanwhile.
    const isLayout = 'blocks' in changes
    // A backend of the release before this doesn't say when a design was changed.
    const seen = isLayout && stored.updated_at !== undefined ? { updated_at: stored.updated_at } : {}
    try {
      await updateExpected('print_document_templates', stored.id, seen, isLayout ? design : width)
    } catch (error) {
      // The row is read again to tell why the update failed: a different `updated_at` means that
      // it was saved since, and any other cause goes on as it came.
      const now = error instanceof RowChangedError && (await readRow('print_document_templates', stored.id))
      if (now && now.updated_at !== stored.updated_at) throw new RowChangedError(CHANGED_UNDER_FORM)
      throw error
    }
  }

const DUPLICATE = '23505'

/** A slip by this design, with the bytes that its printer gets. */
export function sampleSlip(type: SlipType, blocks: readonly TemplateBlock[], width: number | null): string {
  // A width that is empty or 0 while somebody types still gives a slip, at the default width.
  const template = { blocks, width: width || DEFAULT_SLIP_WIDTH }
  if (type === 'kitchen') {
    return finishKitchenPayload(renderKitchenSlip(template, 'HOT KITCHEN', SAMPLE_ORDER, SAMPLE_FOOD))
  }
  if (type === 'bar') {
    return finishKitchenPayload(renderKitchenSlip(template, 'BAR', SAMPLE_ORDER, SAMPLE_DRINKS))
  }
  return finishKitchenPayload(renderToEscPos(blocks, { width: template.width, data: SAMPLE_CASH_UP }))
}

const ORDER_FIELDS = [
  'orderNumberDisplay',
  'stationName',
  'tableNumber',
  'orderType',
  'waiterName',
  'time',
  'collectionLabel',
  'collectionTime',
]

/** What a field can name, for whoever doesn't know it by heart. */
export const FIELDS: Record<SlipType, readonly string[]> = {
  kitchen: ORDER_FIELDS,
  bar: ORDER_FIELDS,
  cashup: Object.keys(SAMPLE_CASH_UP).filter((name) => name !== 'counts'),
}

export const newBlock = (block: NewBlock): TemplateBlock => ({ ...block, id: newId() }) as TemplateBlock

/**
 * `Omit` on the union itself would keep only the properties that all blocks share. The condition
 * applies it to each kind of block apart, so that `text` or `char` stay known.
 */
type NewBlock = TemplateBlock extends infer Block
  ? Block extends unknown
    ? Omit<Block, 'id'>
    : never
  : never

/** Each button with the block that it adds. */
export const PALETTE: readonly (readonly [label: string, block: NewBlock])[] = [
  ['Text', { type: 'text', text: 'New text', align: 'left', size: 'normal' }],
  ['Dynamic Field', { type: 'field', field: 'tableNumber', label: '' }],
  ['Separator', { type: 'separator', char: '-' }],
  ['Spacer', { type: 'spacer', lines: 1 }],
  ['Label/Value Row', { type: 'row', left: 'Label:', right: 'fieldName' }],
  ['Items List', { type: 'items', showModifiers: true, showNotes: true, upper: true }],
  ['Cash Denominations', { type: 'denoms' }],
  ['Cut Marker', { type: 'cut' }],
]
