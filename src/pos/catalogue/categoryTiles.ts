import type { LucideIcon } from 'lucide-react'
import { resolveButtonIcon } from '../buttons/buttonIcons'

export const CATEGORY_TILE_PALETTE = [
  '#2563eb',
  '#059669',
  '#ea580c',
  '#e11d48',
  '#7c3aed',
  '#ca8a04',
  '#0284c7',
  '#16a34a',
  '#dc2626',
  '#9333ea',
  '#0891b2',
  '#eab308',
  '#f43f5e',
  '#10b981',
  '#4f46e5',
  '#d97706',
] as const

/** Gives a text the same number on every till, so that a department keeps its colour. */
export function hashId(text: string): number {
  let hash = 0
  for (let at = 0; at < text.length; at++) hash = (hash * 31 + text.charCodeAt(at)) | 0
  return Math.abs(hash)
}

export interface Category {
  id: string
  name?: string | null
  button_color?: string | null
  button_icon?: string | null
}

/** In the category sidebar, where each department is drawn by itself. */
export const departmentColour = ({ id, button_color }: Category): string =>
  button_color || CATEGORY_TILE_PALETTE[hashId(id) % CATEGORY_TILE_PALETTE.length]!

export interface CategoryTileStyle {
  colour: string
  icon: LucideIcon
}

/** On tiles side by side, no two look alike while there are colours left. */
export function assignCategoryTileStyles(categories: readonly Category[]): Map<string, CategoryTileStyle> {
  const taken = new Set<number>()
  const slots = CATEGORY_TILE_PALETTE.length
  return new Map(
    categories.map((category) => {
      const icon = resolveButtonIcon(category)
      if (category.button_color) return [category.id, { colour: category.button_color, icon }]
      const start = hashId(category.id) % slots
      const inTurn = Array.from({ length: slots }, (_, step) => (start + step) % slots)
      const slot = inTurn.find((candidate) => !taken.has(candidate)) ?? start
      taken.add(slot)
      return [category.id, { colour: CATEGORY_TILE_PALETTE[slot]!, icon }]
    }),
  )
}

/** "HOT DRINKS" becomes "Hot Drinks". */
export const toTitleCase = (name: string): string =>
  name
    .toLowerCase()
    .replace(/(^|[^\p{L}\p{N}_])(\p{L})/gu, (_, before, letter) => before + letter.toUpperCase())
