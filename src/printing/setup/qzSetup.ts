/*
 * Gives the state of QZ Tray and its printers, and the actions for setting it up: search, test
 * print and certificate download. The search goes through the same query as the printer card, so a
 * list found by either shows in both. The actions catch their failures and tell them in a toast,
 * so callers have nothing to handle.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import { backendClient } from '@/core/backendClient'
import { failureText } from '@/shared/failures/failures'
import { downloadFile } from '@/shared/files'
import { notify } from '@/ui/layers/toast'
import { messageOf } from '../kitchen/slipPrinter'
import { useQzStatus } from '../qz/QzState'
import { qzTrayService } from '../qz/qzTrayService'
import { qzTestSlip } from '../testSlips'
import { devicePrinters } from './foundPrinters'

const NOT_RUNNING = 'QZ Tray is not running. Install and launch QZ Tray, then retry.'
const BLOCKED =
  'This browser keeps the page from QZ Tray. Allow "Apps on device" for this site beside its address, then retry.'

/** QZ Tray as this terminal sees it. */
export function useQzTray() {
  const client = useQueryClient()
  const status = useQzStatus()
  // Disabled, so that showing the list starts no search. It still receives what scan or a printer
  // card puts under the same key.
  const { data, isFetching } = useQuery({ ...devicePrinters('qz'), enabled: false })

  const scan = useCallback(async () => {
    try {
      // Unlike useQuery, fetchQuery throws when the search fails, which is what brings the catch
      // below into play.
      const { qz, printers } = await client.fetchQuery(devicePrinters('qz'))
      if (qz === 'blocked') notify.error(BLOCKED)
      else if (qz !== 'connected') notify.error(NOT_RUNNING)
      else notify.success(`QZ Tray connected — ${printers.length} printer(s) found`)
    } catch (error) {
      notify.error(`Failed to connect: ${failureText(error, 'unknown error')}`)
    }
  }, [client])

  return { status, printers: data?.printers ?? [], isScanning: isFetching, scan }
}

export async function testQzPrinter(name: string): Promise<void> {
  try {
    await qzTrayService.printRaw(name, qzTestSlip(name))
    notify.success(`Test sent to ${name}`)
  } catch (error) {
    notify.error(`Test failed: ${messageOf(error)}`)
  }
}

export async function downloadCertificate(): Promise<void> {
  try {
    const { data, error } = await backendClient.functions.invoke('qz-sign', { method: 'GET' })
    if (error) throw error
    const certificate = String(data ?? '').trim()
    // A reply without an error may still hold something else, so the PEM header is looked for
    // before a file is handed out.
    if (!certificate.includes('BEGIN CERTIFICATE')) throw new Error('Certificate unavailable')
    downloadFile('override.crt', `${certificate}\n`, 'application/x-x509-ca-cert')
    notify.success('Trust certificate downloaded — see install instructions below.')
  } catch (error) {
    notify.error(`Could not fetch certificate: ${failureText(error, 'unknown error')}`)
  }
}
