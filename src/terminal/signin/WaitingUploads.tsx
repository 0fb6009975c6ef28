import { useOfflineSync } from '../connectivity/useOfflineSync'

/** Sends what was left on a terminal when it was signed out: its branch may close the day before anybody signs in again. */
export default function WaitingUploads() {
  useOfflineSync()
  return null
}
