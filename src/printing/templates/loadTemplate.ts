/*
 * Chooses the design for one type of slip from the rows that the backend or its fallback delivers.
 * Callers get a template in every case, because an error in reading is logged and answered with
 * the built-in one.
 */
import { backendClient } from '@/core/backendClient'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import {
  DEFAULT_SLIP_WIDTH,
  defaultTemplate,
  type SlipTemplate,
  type SlipType,
  type TemplateBlock,
} from './slipTemplates'

/** The branch's own design, else the company's, else the built-in one, which also stands in for a failed read. */
export async function loadTemplate(
  tenantId: string,
  branchId: string,
  type: SlipType,
): Promise<SlipTemplate> {
  try {
    const query = () =>
      backendClient
        .from('print_document_templates')
        .select('*')
        .eq('customer_id', tenantId)
        .eq('doc_type', type)
        .or(`branch_id.eq.${branchId},branch_id.is.null`)
    // Apart from the query, the helper knows only table and branch, so the type is checked again
    // here.
    const rows = (await selectWithProxyFallback('print_document_templates', branchId, query)).filter(
      ({ doc_type }) => doc_type === type,
    )
    const row = rows.find(({ branch_id }) => branch_id === branchId) ?? rows.find((row) => !row.branch_id)
    const blocks = row?.blocks
    // An empty design of the branch leads straight to the built-in one, not to the company's.
    if (!Array.isArray(blocks) || blocks.length === 0) return defaultTemplate(type)
    return { blocks: blocks as unknown as TemplateBlock[], width: row?.paper_width || DEFAULT_SLIP_WIDTH }
  } catch (error) {
    console.warn('[loadTemplate] falling back to built-in', error)
    return defaultTemplate(type)
  }
}
