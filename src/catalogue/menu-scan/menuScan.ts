import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import type { PartialPlace } from '@/core/place'
import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'
import { toBase64 } from '@/shared/base64'
import { newId } from '@/shared/ids'

type Menu = FunctionReply<'ocr-menu'>

/** Ids are made with the review, so that a second try after a lost answer adds nothing. */
interface Reviewed {
  id: string
  selected: boolean
}
export type MenuDepartment = Menu['departments'][number] & Reviewed
export type MenuProduct = Menu['products'][number] &
  Reviewed & {
    /** The menu's own name for it, by which choices refer to it whatever the user makes of it. */
    readName: string
  }
export type MenuChoices = Menu['modifier_groups'][number] & Reviewed

export interface MenuScanResult {
  departments: MenuDepartment[]
  products: MenuProduct[]
  modifier_groups: MenuChoices[]
  /** What the reader has to know about it. */
  note?: string
}

const LARGEST_FILE = 10 * 1024 * 1024
/** A long menu takes the reader half a minute, after some megabytes have gone up a phone's line. */
const PATIENCE_MS = 120_000

/** Why a file can't be a menu; null for one that can. */
export function menuFileFault({ type, size }: Pick<File, 'type' | 'size'>): string | null {
  if (!type.startsWith('image/') && type !== 'application/pdf') return 'Please upload an image or PDF file'
  return size > LARGEST_FILE ? 'File too large. Maximum 10MB.' : null
}

/** `onProgress` is told how far it is, in percent. */
export async function readMenu(
  file: File,
  tenantId: string,
  onProgress: (percent: number) => void,
): Promise<MenuScanResult> {
  onProgress(10)
  const imageBase64 = toBase64(new Uint8Array(await file.arrayBuffer()))
  onProgress(30)
  const menu: Partial<Menu> = await callServerFunction(
    'ocr-menu',
    { imageBase64, mimeType: file.type, tenant_id: tenantId },
    { timeoutMs: PATIENCE_MS, fallback: 'OCR processing failed' },
  )
  const reviewed = () => ({ id: newId(), selected: true })
  return {
    departments: (menu.departments ?? []).map((department) => ({ ...department, ...reviewed() })),
    products: (menu.products ?? []).map((product) => ({ ...product, ...reviewed(), readName: product.name })),
    modifier_groups: (menu.modifier_groups ?? []).map((choices) => ({ ...choices, ...reviewed() })),
    note: menu.note,
  }
}

export interface MenuImport {
  departments: number
  products: number
  modifier_groups: number
  /** What was left out, and why. */
  refused: { name: string; code: string; message: string }[]
}

export const selectedOf = <Item extends Reviewed>(items: readonly Item[]) =>
  items.filter(({ selected }) => selected)

const orNull = (text: string | undefined) => text?.trim() || null

/** Writes what is selected. Either all of it is there afterwards, but for what is named as refused, or nothing. */
export async function importMenu(
  { tenantId, branchId }: PartialPlace,
  { departments, products, modifier_groups }: MenuScanResult,
): Promise<MenuImport> {
  // Of two dishes with one name the later has the choices.
  const idsByName = new Map(products.map(({ readName, id }) => [readName, id]))
  const menu = {
    departments: selectedOf(departments).map(({ name, sub_departments: minors = [] }) => ({
      name,
      sub_departments: minors.map((minor) => minor.name),
    })),
    products: selectedOf(products).map((product) => ({
      id: product.id,
      sku: orNull(product.sku),
      name: product.name.trim(),
      description: orNull(product.description),
      price: product.price,
      department: orNull(product.department),
      sub_department: orNull(product.sub_department),
    })),
    modifier_groups: selectedOf(modifier_groups).map((choices) => ({
      id: choices.id,
      name: choices.name,
      is_required: choices.is_required ?? false,
      max_select: choices.max_select || 1,
      options: choices.options,
      product_ids: choices.applies_to?.length
        ? choices.applies_to.flatMap((name) => idsByName.get(name) ?? [])
        : null,
    })),
  }
  const { data } = await backendClient
    .rpc('import_menu', {
      _customer_id: tenantId!,
      _branch_id: branchId ?? null,
      _menu: menu as unknown as Json,
    })
    .throwOnError()
  return data as unknown as MenuImport
}
