export const hex = (bytes: ArrayBuffer | Uint8Array) => Buffer.from(bytes as Uint8Array).toString('hex')

const SECRET_BYTES = 32

/** For a link or a browser. It is kept nowhere here: store its digest. */
export const newSecret = (): string => hex(crypto.getRandomValues(new Uint8Array(SECRET_BYTES)))

/** Nobody guesses 32 random bytes: unlike a code of six digits they need no slow hash. */
export const digestOf = async (secret: string): Promise<string> =>
  hex(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(secret)))
