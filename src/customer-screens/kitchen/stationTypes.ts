/**
 * Pairs each station type's value with its label; `as const` keeps the values as literal types.
 */
export const KITCHEN_STATION_TYPES = [
  { value: 'hot', label: 'Hot Kitchen' },
  { value: 'cold', label: 'Cold Kitchen' },
  { value: 'bar', label: 'Bar' },
  { value: 'grill', label: 'Grill' },
  { value: 'fryer', label: 'Fryer' },
  { value: 'pizza', label: 'Pizza' },
  { value: 'dessert', label: 'Dessert' },
  { value: 'other', label: 'Other' },
] as const
