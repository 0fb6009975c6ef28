import { clockTime } from '@/shared/clockTime'
import { lastNumberSegment } from '../escpos/lines'
import { renderToEscPos } from '../templates/renderToEscPos'
import type { KitchenItem } from '../templates/slipRecord'
import type { SlipTemplate, TemplateBlock } from '../templates/slipTemplates'

export interface KitchenTicketContext {
  branchId: string
  /** The sale, or another id that names the order. */
  saleId: string
  orderNumber?: string | null
  tableNumber?: string | null
  orderType?: string | null
  waiterName?: string | null
  /** Large print for what is fetched or delivered: "COLLECTION" and "18:30". */
  collectionLabel?: string
  collectionTime?: string
  /** The customer's word on the whole order, such as an allergy. */
  orderNote?: string | null
  /** When it was ordered; now, unless it says otherwise. */
  sentAt?: string
  /** The kitchen may have it already. */
  mayBeCopy?: boolean
}

/** The slip of one station, without its cut. */
export function renderKitchenSlip(
  { blocks, width }: SlipTemplate,
  stationName: string,
  context: KitchenTicketContext,
  items: readonly KitchenItem[],
): string {
  const data = {
    orderNumberDisplay: lastNumberSegment(context.orderNumber ?? ''),
    stationName,
    tableNumber: context.tableNumber,
    orderType: context.orderType?.replaceAll('_', ' '),
    waiterName: context.waiterName,
    collectionLabel: context.collectionLabel,
    collectionTime: context.collectionTime,
    orderNote: context.orderNote,
    time: clockTime(context.sentAt),
    items,
  }
  return renderToEscPos(addOrderNote(addCollectionBlocks(blocks, context), context), { width, data })
}

const fieldAt = (blocks: readonly TemplateBlock[], field: string) =>
  blocks.findIndex((block) => block.type === 'field' && block.field === field)

/** Puts under the order's number when it must be ready, for designs that have no place for it. */
function addCollectionBlocks(
  blocks: readonly TemplateBlock[],
  { collectionLabel, collectionTime }: KitchenTicketContext,
): readonly TemplateBlock[] {
  if ((!collectionLabel && !collectionTime) || fieldAt(blocks, 'collectionTime') >= 0) return blocks
  const large = { type: 'field', align: 'center', bold: true } as const
  return blocks.toSpliced(
    fieldAt(blocks, 'orderNumberDisplay') + 1,
    0,
    { id: 'coll-label', field: 'collectionLabel', size: 'large', ...large },
    { id: 'coll-time', field: 'collectionTime', size: 'xlarge', ...large },
  )
}

/** No design has a place for it, and no cook may miss it. */
function addOrderNote(
  blocks: readonly TemplateBlock[],
  { orderNote }: KitchenTicketContext,
): readonly TemplateBlock[] {
  if (!orderNote) return blocks
  const note = { id: 'order-note', type: 'field', field: 'orderNote', align: 'center', bold: true } as const
  return blocks.toSpliced(fieldAt(blocks, 'orderNumberDisplay') + 1, 0, { ...note, size: 'large' })
}
