import { escapeHtml } from '@/shared/html'
import { printHtmlInHiddenFrame } from '@/shared/printPage'

export interface StaffCode {
  name: string
  code: string
}

/** What a till reads from a badge. */
const badgeText = ({ name, code }: StaffCode): string => JSON.stringify({ type: 'staff_login', code, name })

/** Sharp on a phone's screen and on paper. */
const QR_WIDTH_PX = 440

export async function staffBadgeImage(staff: StaffCode): Promise<string> {
  const { toDataURL } = await import('qrcode')
  return toDataURL(badgeText(staff), { width: QR_WIDTH_PX, margin: 2 })
}

export function printStaffBadge({ name, code }: StaffCode, image: string): void {
  printHtmlInHiddenFrame(`<!doctype html>
<html><head><title>${escapeHtml(name)}</title><style>
  body { font-family: sans-serif; text-align: center; margin: 12mm }
  h1 { font-size: 18pt; margin: 0 }
  p { font-size: 24pt; letter-spacing: 4pt; margin: 4mm 0 }
  img { width: 50mm }
</style></head><body><h1>${escapeHtml(name)}</h1><p>${escapeHtml(code)}</p><img src="${image}" alt=""></body></html>`)
}
