import {
  Apple,
  Baby,
  Backpack,
  Banana,
  Bed,
  Beef,
  Beer,
  Bike,
  BookOpen,
  Cake,
  Camera,
  Candy,
  Car,
  Carrot,
  ChefHat,
  Cherry,
  Citrus,
  Coffee,
  Cookie,
  Croissant,
  Crown,
  CupSoda,
  Donut,
  Drumstick,
  Dumbbell,
  Egg,
  Fish,
  Flame,
  Flower2,
  FolderOpen,
  Footprints,
  Gamepad2,
  Gift,
  Glasses,
  GlassWater,
  Grape,
  Ham,
  Hammer,
  Headphones,
  Heart,
  Home,
  IceCream,
  Laptop,
  LayoutGrid,
  Leaf,
  Lightbulb,
  type LucideIcon,
  Martini,
  Milk,
  Music,
  Nut,
  Package,
  Paintbrush,
  PawPrint,
  Pencil,
  Percent,
  Pill,
  Pizza,
  Plus,
  Popcorn,
  RectangleHorizontal,
  RectangleVertical,
  Salad,
  Sandwich,
  Scissors,
  Shirt,
  ShoppingBag,
  Smartphone,
  Snowflake,
  Sofa,
  Soup,
  Sparkles,
  SprayCan,
  Sprout,
  Square,
  Star,
  Store,
  Tag,
  Trophy,
  Truck,
  Users,
  Utensils,
  UtensilsCrossed,
  Watch,
  Wheat,
  Wine,
  Wrench,
} from 'lucide-react'
import { FOOD_ICON_RULES, RETAIL_ICON_RULES } from './iconRules'

/** What the picker offers, in its order. Buttons store the names. */
const CHOICES = {
  LayoutGrid,
  Package,
  Tag,
  Store,
  ShoppingBag,
  Gift,
  Star,
  Sparkles,
  Plus,
  FolderOpen,
  Shirt,
  Footprints,
  Backpack,
  Trophy,
  Dumbbell,
  Users,
  Baby,
  Pencil,
  BookOpen,
  Wrench,
  PawPrint,
  Pill,
  SprayCan,
  Smartphone,
  Laptop,
  Watch,
  Car,
  Home,
  Coffee,
  CupSoda,
  Milk,
  Beer,
  Wine,
  UtensilsCrossed,
  ChefHat,
  Soup,
  Salad,
  Sandwich,
  Pizza,
  Beef,
  Drumstick,
  Ham,
  Fish,
  Egg,
  Wheat,
  Croissant,
  Cake,
  Cookie,
  Donut,
  IceCream,
  Candy,
  Apple,
  Cherry,
  Grape,
  Citrus,
  Popcorn,
}

export type ButtonIconName = keyof typeof CHOICES
export const BUTTON_ICON_CHOICES = Object.keys(CHOICES) as ButtonIconName[]

/** Every name that a stored button may have. */
export const BUTTON_ICON_LOOKUP: Readonly<Record<string, LucideIcon>> = {
  ...CHOICES,
  Banana,
  Carrot,
  Martini,
  Nut,
  Flame,
  Snowflake,
  Leaf,
  Sprout,
  Flower2,
  Heart,
  Crown,
  Percent,
  Truck,
  Bike,
  Scissors,
  Hammer,
  Paintbrush,
  Lightbulb,
  Headphones,
  Gamepad2,
  Music,
  Camera,
  Glasses,
  Bed,
  Sofa,
  Utensils,
  GlassWater,
}

export const DEFAULT_BUTTON_ICON: ButtonIconName = 'LayoutGrid'

/** An empty value leaves the button in the colour of the theme. */
export const BUTTON_COLOURS = [
  { label: 'Default', value: '' },
  { label: 'Red', value: 'hsl(0 84% 60%)' },
  { label: 'Orange', value: 'hsl(25 95% 53%)' },
  { label: 'Amber', value: 'hsl(38 92% 50%)' },
  { label: 'Green', value: 'hsl(142 76% 36%)' },
  { label: 'Teal', value: 'hsl(190 80% 42%)' },
  { label: 'Blue', value: 'hsl(217 91% 60%)' },
  { label: 'Indigo', value: 'hsl(240 60% 55%)' },
  { label: 'Purple', value: 'hsl(280 68% 60%)' },
  { label: 'Pink', value: 'hsl(330 80% 55%)' },
  { label: 'Rose', value: 'hsl(350 80% 50%)' },
  { label: 'Slate', value: 'hsl(215 20% 40%)' },
  { label: 'Brown', value: 'hsl(30 50% 35%)' },
  { label: 'Lime', value: 'hsl(85 70% 40%)' },
  { label: 'Cyan', value: 'hsl(185 75% 40%)' },
  { label: 'Black', value: 'hsl(0 0% 15%)' },
] as const

/** Blue, until somebody chooses another. */
export const NEW_DEPARTMENT_COLOUR = 'hsl(217 91% 60%)'

/** In cells of the till's grid. */
export const BUTTON_SIZES = [
  { label: 'Normal (1×1)', value: 'normal', columns: 1, rows: 1, icon: Square },
  { label: 'Large (2×2)', value: 'large', columns: 2, rows: 2, icon: LayoutGrid },
  { label: 'Wide (2×1)', value: 'wide', columns: 2, rows: 1, icon: RectangleHorizontal },
  { label: 'Tall (1×2)', value: 'tall', columns: 1, rows: 2, icon: RectangleVertical },
] as const

export const LABEL_SIZES = [
  { label: 'Small', value: 'small' },
  { label: 'Medium', value: 'medium' },
  { label: 'Large', value: 'large' },
] as const

/** The icon that somebody chose. Older rows hold an emoji instead, which no icon stands for. */
export function iconByName(name: string | null | undefined): LucideIcon | undefined {
  const text = name?.trim() ?? ''
  return Object.hasOwn(BUTTON_ICON_LOOKUP, text) ? BUTTON_ICON_LOOKUP[text] : undefined
}

/** The icon that suits what is sold there. */
export function iconForName(name: string | null | undefined): LucideIcon | undefined {
  const text = name?.trim() ?? ''
  const rule = [...RETAIL_ICON_RULES, ...FOOD_ICON_RULES].find(([pattern]) => text && pattern.test(text))
  return rule && CHOICES[rule[1]]
}

export interface IconButton {
  button_icon?: string | null
  name?: string | null
}

export const resolveButtonIcon = ({ button_icon, name }: IconButton): LucideIcon =>
  iconByName(button_icon) ?? iconForName(name) ?? CHOICES[DEFAULT_BUTTON_ICON]
