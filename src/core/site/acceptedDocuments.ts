/**
 * What people agree to when they register, by the names of `legal_acceptances.document_type`. A changed text gets a new
 * version here.
 */
export const ACCEPTED_DOCUMENTS = {
  terms: { name: 'Terms & Conditions', path: '/terms', version: '2.1', effective: '8 May 2026' },
  popia: { name: 'POPIA Privacy Manual', path: '/popia', version: '1.0' },
  indemnity: { name: 'Indemnity Policy', path: '/legal/indemnity-policy', version: '1.1' },
  cpa: {
    name: 'CPA & ECTA Rights',
    path: '/legal/cpa-customer-rights',
    version: '1.0',
    effective: '8 May 2026',
  },
  marketing: { name: 'Marketing Communications', version: '1.0' },
}
