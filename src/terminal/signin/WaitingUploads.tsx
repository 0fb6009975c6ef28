import { useOfflineSync } from '../connectivity/useOfflineSync'

/** Sends what was left on a terminal when it was signed out: its branch may close the day before anybody signs in again. */
export default function WaitingUploads() {
  const { isOnline, pendingSales } = useOfflineSync().status
  if (pendingSales === 0) return null
  return (
    <p
      role="status"
      className="fixed inset-x-4 bottom-4 z-40 mx-auto w-fit rounded-md border border-warning/40 bg-card px-4 py-2 text-center text-sm shadow-popup"
    >
      {pendingSales} transaction{pendingSales === 1 ? '' : 's'} pending sync.{' '}
      {isOnline ? 'Sending from this page.' : 'Safe on this device, and sent once the connection is back.'}
    </p>
  )
}
