import { ESC_POS } from './commands'

/** Drawn by the printer itself, each of its squares so many dots wide. */
export function qrCode(text: string, dots: number): string {
  const look = ESC_POS.QR_CODE_SIZE(dots) + ESC_POS.QR_CODE_ERROR(1)
  return `${look}${ESC_POS.QR_CODE_STORE(text)}${ESC_POS.QR_CODE_PRINT}\n`
}
