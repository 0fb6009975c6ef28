import {
  type Backend,
  clientFor,
  enterCode,
  newTenant,
  type Tenant,
  trustDevice,
} from '../../backend/testing'
import { signInTerminal } from './device'
import { till } from './tillClient'

/**
 * Makes the device the terminal of a company, of one of its own unless one is handed over. Its manager stands there, and
 * nobody is signed in to the office.
 */
export async function signedInTill(backend: Backend, company?: Tenant): Promise<Tenant> {
  const tenant = company ?? (await newTenant(backend))
  signInTerminal(await trustDevice(backend, tenant))
  await enterCode(backend, tenant, tenant.people.branch_manager.id)
  till.client = await clientFor(backend)
  return tenant
}
