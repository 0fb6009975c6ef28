import { useCallback, useState, useSyncExternalStore } from 'react'
import { backendClient } from '@/core/backendClient'
import { failureText } from '@/shared/failures/failures'
import { downloadFile } from '@/shared/files'
import { notify } from '@/ui/toast'
import { messageOf } from '../kitchen/slipPrinter'
import { isLoopbackBlocked } from '../qz/loopbackAccess'
import { qzTrayService } from '../qz/qzTrayService'
import { qzTestSlip } from '../testSlips'

const NOT_RUNNING = 'QZ Tray is not running. Install and launch QZ Tray, then retry.'
const BLOCKED =
  'This browser keeps the page from QZ Tray. Allow "Apps on device" for this site beside its address, then retry.'

const onStatus = (listener: () => void) => qzTrayService.onStatusChange(listener)

/** QZ Tray as this terminal sees it. */
export function useQzTray() {
  const status = useSyncExternalStore(onStatus, qzTrayService.getStatus)
  const [printers, setPrinters] = useState<readonly string[]>([])
  const [defaultPrinter, setDefaultPrinter] = useState<string | null>(null)
  const [isScanning, setScanning] = useState(false)

  const scan = useCallback(async () => {
    setScanning(true)
    try {
      // Where the browser still has to ask, the answer comes first: QZ Tray is waited for two seconds only.
      if (await isLoopbackBlocked()) notify.error(BLOCKED)
      else if ((await qzTrayService.connect()) !== 'connected') notify.error(NOT_RUNNING)
      else {
        const found = await qzTrayService.discoverPrinters()
        setPrinters(found)
        setDefaultPrinter(await qzTrayService.getDefaultPrinter())
        notify.success(`QZ Tray connected — ${found.length} printer(s) found`)
      }
    } catch (error) {
      notify.error(`Failed to connect: ${failureText(error, 'unknown error')}`)
    } finally {
      setScanning(false)
    }
  }, [])

  return { status, printers, defaultPrinter, isScanning, scan }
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
    if (!certificate.includes('BEGIN CERTIFICATE')) throw new Error('Certificate unavailable')
    downloadFile('override.crt', `${certificate}\n`, 'application/x-x509-ca-cert')
    notify.success('Trust certificate downloaded — see install instructions below.')
  } catch (error) {
    notify.error(`Could not fetch certificate: ${failureText(error, 'unknown error')}`)
  }
}
