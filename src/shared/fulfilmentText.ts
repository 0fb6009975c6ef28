/** "dine_in" is "Dine In". */
export const fulfilmentText = (type: string) =>
  type.replace('_', ' ').replace(/\b\w/g, (letter) => letter.toUpperCase())
