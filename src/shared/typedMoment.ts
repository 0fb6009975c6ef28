import { sastDateString, sastTimeString } from './tradingDay'

/** What a date-and-time field holds, "2027-01-31T08:00", as an instant. Lists show instants by the same clock. */
export const momentOf = (typed: string): string => new Date(`${typed}:00+02:00`).toISOString()

/** The same back, for a field that shows what was chosen before. */
export const typedOf = (moment: string): string => `${sastDateString(moment)}T${sastTimeString(moment)}`
