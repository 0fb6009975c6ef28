import type { BackendContext } from '../context'

/** Where a file can be fetched by whoever has the address, below the address of the files. */
export async function signedAddress(
  { signToken }: Pick<BackendContext, 'signToken'>,
  bucket: string,
  path: string,
  seconds: number,
): Promise<string> {
  const token = await signToken({ url: `${bucket}/${path}` }, seconds)
  return `/object/sign/${bucket}/${path}?token=${token}`
}
