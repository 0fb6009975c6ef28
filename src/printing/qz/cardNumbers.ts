import { commandsWithData } from '../escpos/commands'

/** A phone's serial number is as long as a card's, and its owner needs it for the warranty. */
const SERIAL_OR_CARD_NUMBER = /\bSN: \S+|\b\d(?:[ -]?\d){12,18}\b/g
const SECURITY_CODE = /\b(CVV|CVC|CID)[:\s]*\d{3,4}\b/gi

const maskText = (text: string) =>
  text
    .replace(SERIAL_OR_CARD_NUMBER, (number) =>
      number.startsWith('SN: ') ? number : `**** **** **** ${number.replace(/\D/g, '').slice(-4)}`,
    )
    .replace(SECURITY_CODE, '$1: ***')

/** Card numbers never leave the page for another program. Bar codes are long numbers too, and stay. */
export function sanitizeSensitive(text: string): string {
  let result = ''
  let at = 0
  for (const { start, end } of commandsWithData(text)) {
    result += maskText(text.slice(at, start)) + text.slice(start, end)
    at = end
  }
  return result + maskText(text.slice(at))
}
