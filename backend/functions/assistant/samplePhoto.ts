import { bytesFromBase64 } from '../../../src/shared/base64'
import { hex } from '../codes/secrets'
import { Refusal } from '../runtime/define'

/** Said with what was read, so that nobody takes it for the reading of any photo. */
export const SAMPLE_NOTE = 'This is the sample photo. No AI model is connected that could read another.'

/** Without a model a function still knows one photo, by which its page can be tried. `digest` is that of the file. */
export async function isSample(base64: string, digest: string): Promise<boolean> {
  let bytes: Uint8Array<ArrayBuffer>
  try {
    bytes = bytesFromBase64(base64)
  } catch {
    throw new Refusal('The image could not be read.')
  }
  return hex(await crypto.subtle.digest('SHA-256', bytes)) === digest
}
