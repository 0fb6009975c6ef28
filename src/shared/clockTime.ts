/** "18:30" by the device's clock, whatever language its browser speaks. */
export const clockTime = (at: Date | string = new Date()): string =>
  new Date(at).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })
