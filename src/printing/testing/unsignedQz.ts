import { QzSigning } from '../qz/qzSigning'
import { QzTrayService } from '../qz/qzTrayService'
import type { FakeQzTray } from './fakeQzTray'

/** The page's client of a QZ Tray that asks for no signatures, so that tests need no backend. */
export function unsignedQzService(qz: FakeQzTray): QzTrayService {
  const signing = new QzSigning()
  signing.fetchCertificate = async () => ''
  signing.signRequest = async () => ''
  return new QzTrayService(async () => qz, signing)
}
