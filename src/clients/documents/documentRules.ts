/** What may be kept for a client, and under which conditions: the page and the backend ask the same. */
export const CLIENT_DOCUMENT_TYPES = [
  { value: 'id_document', label: 'ID document', isSensitive: true },
  { value: 'proof_of_address', label: 'Proof of address', isSensitive: true },
  { value: 'competency', label: 'Competency certificate', isSensitive: false },
  { value: 'licence', label: 'Licence', isSensitive: false },
  { value: 'contract', label: 'Contract', isSensitive: false },
  { value: 'correspondence', label: 'Correspondence', isSensitive: false },
  { value: 'other', label: 'Other', isSensitive: false },
] as const

export type ClientDocumentType = (typeof CLIENT_DOCUMENT_TYPES)[number]['value']

/** By which POPIA lets a company keep personal information. */
export const LAWFUL_BASES = [
  { value: 'legal_obligation_fca', label: 'Legal obligation (FCA)' },
  { value: 'legal_obligation_fica', label: 'Legal obligation (FICA)' },
  { value: 'contract', label: 'Contract' },
  { value: 'consent', label: 'Consent' },
] as const

export type LawfulBasis = (typeof LAWFUL_BASES)[number]['value']

export const CLIENT_DOCUMENT_MAX_BYTES = 10 * 1024 * 1024

export const CLIENT_DOCUMENT_MIME_TYPES = [
  'image/jpeg',
  'image/png',
  'image/webp',
  'application/pdf',
] as const

export const isSensitive = (type: string): boolean =>
  CLIENT_DOCUMENT_TYPES.some(({ value, isSensitive }) => value === type && isSensitive)
