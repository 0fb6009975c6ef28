/** A branch of a company, and the terminal there: null for whoever works without one. */
export interface Place {
  tenantId: string
  branchId: string
  terminalId: string | null
}

/** As much of a place as is known. Where only the company is, all its branches are meant. */
export type PartialPlace = { [Id in keyof Place]?: Place[Id] | null }
