import { counted } from '@/shared/counted'
/** Weighed goods count by the kilogram. */
export const itemsText = (count: number): string => counted(Number(count.toFixed(3)), 'item')
