import { generateKeyPairSync, randomBytes, sign } from 'node:crypto'
import { join } from 'node:path'
import { der } from '../../src/shared/signingKey'
import { keptIn } from './keys'

/*
 * With this key the site signs what terminals ask of their print service. A deployment may bring its own pair in the
 * settings; one that doesn't gets a pair of its own.
 */

export interface SigningPair {
  QZ_SIGNING_KEY: string
  QZ_SIGNING_CERTIFICATE: string
}

/** The pair of a data folder, made when it is first asked for. */
export const signingPairOf = (dataDir: string): SigningPair =>
  keptIn(join(dataDir, 'signing.json'), makeSigningPair)

const SEQUENCE = 0x30
const SHA512_WITH_RSA = der(SEQUENCE, [6, 9, 0x2a, 0x86, 0x48, 0x86, 0xf7, 0x0d, 1, 1, 13, 5, 0])
/** Terminals trust the certificate by itself, so it must be able to stand for its own issuer. */
const IS_ISSUER = der(
  0xa3,
  der(SEQUENCE, der(SEQUENCE, [6, 3, 0x55, 0x1d, 0x13, 1, 1, 0xff, 4, 5, SEQUENCE, 3, 1, 1, 0xff])),
)
/** A new certificate must be carried to every terminal by hand. */
const YEARS = 20

export function makeSigningPair(now = new Date()): SigningPair {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  const until = new Date(now)
  until.setFullYear(now.getFullYear() + YEARS)
  const serial = randomBytes(16)
  // A leading bit would make it a negative number, and a number that begins with zeros is no valid one.
  serial[0] = (serial[0]! & 0x3f) | 0x40
  const name = der(SEQUENCE, nameField(6, 'ZA'), nameField(10, 'Tillora'), nameField(3, 'Tillora'))
  const content = der(
    SEQUENCE,
    [0xa0, 3, 2, 1, 2],
    der(2, serial),
    SHA512_WITH_RSA,
    name,
    der(SEQUENCE, time(now), time(until)),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    IS_ISSUER,
  )
  const signature = der(3, [0], sign('sha512', content, privateKey))
  const certificate = Buffer.from(der(SEQUENCE, content, SHA512_WITH_RSA, signature)).toString('base64')
  return {
    QZ_SIGNING_KEY: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    QZ_SIGNING_CERTIFICATE: `-----BEGIN CERTIFICATE-----\n${certificate.replace(/.{64}/g, '$&\n')}\n-----END CERTIFICATE-----\n`,
  }
}

/** Of the field in the directory of names: 3 is the common name, 6 the country, 10 the organisation. */
function nameField(field: number, value: string): Uint8Array {
  return der(0x31, der(SEQUENCE, [6, 3, 0x55, 4, field], der(0x0c, Buffer.from(value))))
}

/** Certificates write the years up to 2049 with two digits. */
function time(date: Date): Uint8Array {
  const digits = `${date.toISOString().replace(/\D/g, '').slice(0, 14)}Z`
  return date.getUTCFullYear() < 2050
    ? der(0x17, Buffer.from(digits.slice(2)))
    : der(0x18, Buffer.from(digits))
}
