/*
 * Reads the emergency contacts of one employee and checks what is typed for one. The type of a
 * contact is taken from the query, so a column added to the select shows up in it.
 */
import { backendClient } from '@/core/backendClient'
import { z } from '@/shared/zod'

async function readContacts(employeeId: string) {
  const { data } = await backendClient
    .from('hr_emergency_contacts')
    .select('id, name, relationship, phone, email')
    .eq('employee_id', employeeId)
    .order('created_at')
    .order('id')
    .throwOnError()
  return data
}

export type EmergencyContact = Awaited<ReturnType<typeof readContacts>>[number]

/** Who is called when something happens to an employee. */
export const emergencyContactsOf = (employeeId: string) => ({
  queryKey: ['hr_emergency_contacts', employeeId],
  queryFn: () => readContacts(employeeId),
})

const text = () => z.string().check(z.trim())

/**
 * The fields are trimmed before the pair is compared, so a phone number of blanks counts as empty.
 * One of the two is enough, and the error stands at the phone.
 */
export const emergencyContactSchema = z
  .object({
    name: text().check(z.minLength(1)),
    relationship: text(),
    phone: text(),
    email: text(),
  })
  .check(
    z.refine(({ phone, email }) => phone !== '' || email !== '', {
      path: ['phone'],
      error: 'Enter a phone number or an e-mail address',
    }),
  )
