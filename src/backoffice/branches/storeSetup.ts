import { backendClient } from '@/core/backendClient'
import { callServerFunction, ServerFunctionError } from '@/core/serverFunctions'
import { counted } from '@/shared/counted'
import { newId } from '@/shared/ids'
import { z } from '@/shared/zod'

export interface StaffMember {
  /** Made with its line, as the store's own: a repeat finds whoever is there already. */
  id: string
  email: string
  fullName: string
  role: 'branch_manager' | 'branch_user'
}

export interface StoreSetup {
  id: string
  name: string
  code: string
  address: string
  contactEmail: string
  contactPhone: string
  ownershipType: 'corporate' | 'franchise' | 'independent'
  stockManagement: 'client_managed' | 'branch_managed'
  terminalCount: number
  staff: StaffMember[]
}

export const MOST_TERMINALS = 20

export const newStaffMember = (): StaffMember => ({
  id: newId(),
  email: '',
  fullName: '',
  role: 'branch_user',
})

export const newSetup = (): StoreSetup => ({
  id: newId(),
  name: '',
  code: '',
  address: '',
  contactEmail: '',
  contactPhone: '',
  ownershipType: 'corporate',
  stockManagement: 'client_managed',
  terminalCount: 1,
  staff: [newStaffMember()],
})

export const hired = ({ staff }: StoreSetup): StaffMember[] =>
  staff.filter(({ email }) => email.trim() !== '')

const mail = z.email()

/** Or nothing: nobody has to have one here. */
export const isMailAddress = (text: string): boolean => !text.trim() || mail.safeParse(text.trim()).success

/** The first step of the wizard that the backend would refuse at its end. */
export function firstWrongStep({ contactEmail, staff }: StoreSetup): number | undefined {
  if (!isMailAddress(contactEmail)) return 0
  return staff.every(({ email }) => isMailAddress(email)) ? undefined : 3
}

/**
 * Opens the store with its terminals and people. May be asked again after a lost answer or a correction: what is there
 * already isn't made twice. Returns what was refused and why, for the store stands all the same.
 */
export async function openStore(tenantId: string, setup: StoreSetup): Promise<string[]> {
  const { id, terminalCount, staff: _, ...store } = setup
  await callServerFunction('create-branch', { ...store, id, customerId: tenantId })

  // The store comes with its first one.
  const { count } = await backendClient
    .from('terminals')
    .select('id', { count: 'exact', head: true })
    .eq('branch_id', id)
    .throwOnError()
  const refusals: string[] = []
  for (let made = count ?? 1; made < terminalCount; made++) {
    try {
      await callServerFunction('create-terminal', { branchId: id })
    } catch (error) {
      // The next one would be refused for the same reason.
      refusals.push(`${counted(terminalCount - made, 'terminal')}: ${refusalOf(error)}`)
      break
    }
  }
  for (const { id: personId, email, fullName, role } of hired(setup)) {
    try {
      await callServerFunction('create-user', {
        id: personId,
        email: email.trim(),
        fullName: fullName.trim() || email.trim(),
        role,
        customerId: tenantId,
        branchId: id,
      })
    } catch (error) {
      refusals.push(`${email.trim()}: ${refusalOf(error)}`)
    }
  }
  return refusals
}

/** Only an answer is a refusal: after a lost one the store is asked for again. */
function refusalOf(error: unknown): string {
  if (!(error instanceof ServerFunctionError) || error.kind === 'connection') throw error
  return error.message
}
