import { seal, unseal } from '../../storefront/sealed'

type Settings = (name: string) => string | undefined

/** What a company's platform signs with. It opens for the row of that platform alone. */
export const sealSecret = (setting: Settings, platformId: string, secret: string): Promise<string> =>
  seal({ secret }, platformId, setting('SEALING_KEY'))

export async function openSecret(setting: Settings, platformId: string, sealed: string): Promise<string> {
  const { secret } = await unseal<{ secret: string }>(sealed, platformId, setting('SEALING_KEY'))
  return secret
}
