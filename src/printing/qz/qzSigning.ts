/*
 * Gives QZ Tray the certificate and the signatures it asks for. Registering hands over two
 * callbacks, and from then on QZ Tray pulls: a certificate from memory, the server or the offline
 * key, and a signature for each text from the server or the local key. Failures end as an empty
 * string instead of a rejection. Whoever connects clears `connectAttemptUsedUnsigned` beforehand
 * and reads it afterwards.
 */
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { getTerminalAuth } from '@/device/terminalAuth'
import { printDebugLog } from '../printDebugLog'
import type { QzConnector } from './connector'
import { getOfflineCertificate, signLocally } from './offlineSigningKey'

const CERTIFICATE_MS = 8000
const SIGNATURE_MS = 6000

/**
 * Only an explicit `false` counts as offline; without a `navigator` the code takes the online
 * path.
 */
const isOffline = () => typeof navigator !== 'undefined' && navigator.onLine === false

/**
 * The second try follows at once, and its error reaches the caller. Two signature requests that
 * both run into their limit can thus take about 12 seconds.
 */
async function twice<Result>(attempt: () => Promise<Result>): Promise<Result> {
  try {
    return await attempt()
  } catch {
    return attempt()
  }
}

/**
 * Shows QZ Tray that its requests come from this site. Whatever fails here costs a question at the terminal, never
 * a print: the answer is empty for that one request.
 */
export class QzSigning {
  private signaturesConfigured = false
  private cachedCert: string | null = null
  /** Whether the connection that is being made had to go without a certificate for want of a network. */
  connectAttemptUsedUnsigned = false

  configureSigning(qz: QzConnector): void {
    if (this.signaturesConfigured) return
    try {
      // Only `then(resolve)` is chained, so a rejection would leave QZ Tray without any answer.
      // That is why both methods turn failures into an empty string.
      qz.security.setCertificatePromise((resolve) => void this.fetchCertificate().then(resolve), {
        rejectOnFailure: false,
      })
      qz.security.setSignatureAlgorithm('SHA512')
      qz.security.setSignaturePromise((text) => (resolve) => void this.signRequest(text).then(resolve))
      // Set last, so that a throw in any step above lets the next connection attempt register
      // again.
      this.signaturesConfigured = true
    } catch (error) {
      console.warn('QZ Tray: failed to configure signing mode', error)
    }
  }

  async fetchCertificate(): Promise<string> {
    if (isOffline()) {
      // An empty answer doesn't stick: the next offline call asks for the certificate again.
      this.cachedCert ||= await getOfflineCertificate()
      if (this.cachedCert) return this.cachedCert
      this.connectAttemptUsedUnsigned = true
      return this.temporaryUnsignedFallback('browser is offline (no cached cert)')
    }
    if (this.cachedCert) return this.cachedCert
    let certificate: string
    try {
      certificate = await twice(requestCertificate)
    } catch (error) {
      return this.temporaryUnsignedFallback('certificate fetch failed after retry', error)
    }
    // Keeps an empty answer or an error page out of the cache, where it would be served until the
    // page reloads.
    if (!certificate.includes('BEGIN CERTIFICATE'))
      return this.temporaryUnsignedFallback('invalid certificate returned')
    this.cachedCert = certificate
    return certificate
  }

  async signRequest(text: string): Promise<string> {
    if (isOffline()) {
      return (
        (await signLocally(text)) ||
        this.temporaryUnsignedFallback('browser is offline (local signing unavailable)')
      )
    }
    try {
      return await twice(() => requestSignature(text))
    } catch (error) {
      return (
        (await signLocally(text)) ||
        this.temporaryUnsignedFallback('request signing failed after retry', error)
      )
    }
  }

  private temporaryUnsignedFallback(reason: string, error?: unknown): '' {
    const message = `QZ signing unavailable — unsigned local fallback: ${reason}`
    printDebugLog.append('qz.unsignedFallback', message, error, 'warn')
    return ''
  }
}

async function requestCertificate(): Promise<string> {
  const { data, error } = await backendClient.functions.invoke('qz-sign', {
    method: 'GET',
    timeout: CERTIFICATE_MS,
  })
  // The client returns its failure as a value; thrown, it makes `twice` try again.
  if (error) throw error
  return String(data ?? '')
}

/** The server signs for a registered terminal as well as for a person who is signed in. */
async function requestSignature(request: string): Promise<string> {
  // Built anew for each attempt, so the second one reads the terminal's credentials afresh.
  const body = { request, terminalAuth: getTerminalAuth() }
  const signature = await callServerFunction('qz-sign', body, { timeoutMs: SIGNATURE_MS })
  return typeof signature === 'string' ? signature : ''
}
