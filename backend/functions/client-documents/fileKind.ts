import type { CLIENT_DOCUMENT_MIME_TYPES } from '../../../src/clients/documents/documentRules'

type Kind = (typeof CLIENT_DOCUMENT_MIME_TYPES)[number]

/** Scanners put some of their own before it, and readers look that far. */
const PDF_BEGINS_WITHIN = 1024

/** What a file is by its content, whatever its sender calls it. */
export function kindOf(content: Uint8Array): Kind | null {
  const text = (from: number, to: number) => String.fromCharCode(...content.subarray(from, to))
  if (text(0, 3) === '\xff\xd8\xff') return 'image/jpeg'
  if (text(0, 8) === '\x89PNG\r\n\x1a\n') return 'image/png'
  if (text(0, 4) === 'RIFF' && text(8, 12) === 'WEBP') return 'image/webp'
  return text(0, PDF_BEGINS_WITHIN).includes('%PDF-') ? 'application/pdf' : null
}
