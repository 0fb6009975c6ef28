import { type Backend, clientFor, newTenant, type Tenant, trustDevice } from '../../backend/testing'
import { signInTerminal } from './device'
import { till } from './tillClient'

/** Makes the device the terminal of a company, of one of its own unless one is handed over. Nobody is signed in. */
export async function signedInTill(backend: Backend, company?: Tenant): Promise<Tenant> {
  const tenant = company ?? (await newTenant(backend))
  signInTerminal(await trustDevice(backend, tenant))
  till.client = await clientFor(backend)
  return tenant
}
