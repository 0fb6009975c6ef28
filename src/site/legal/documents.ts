/*
 * Lists the legal documents and the contents of the two long manuals. The hub makes its cards from
 * LEGAL_DOCUMENTS, LegalPageLayout looks up category and title there, and LegalSlug is derived
 * from it, so one entry feeds all three. The lists of sections go to ManualLayout, which links
 * them by position.
 */
import { Gavel, Handshake, type LucideIcon, Scale, ShieldCheck, TriangleAlert, UserLock } from 'lucide-react'

export interface LegalDocument {
  /** The end of its address, under `/legal/`. */
  slug: string
  /**
   * On the card, and as the heading of the document unless its page passes a longer one.
   */
  title: string
  /**
   * Stands above the heading of the document; the card doesn't show it.
   */
  category: string
  /**
   * For the card in the hub alone.
   */
  description: string
  /**
   * The component itself, not an element: the card renders it and sets its size.
   */
  icon: LucideIcon
}

/**
 * The order here is that of the cards. `as const` keeps each slug as a literal type, while
 * `satisfies` checks the entries without widening them. A new entry also needs a route at /legal/
 * and its slug, since the tests open every document of this list.
 */
export const LEGAL_DOCUMENTS = [
  {
    slug: 'customer-terms',
    title: 'Customer Terms of Service',
    category: 'Terms',
    description: 'Agreement with Customers that subscribe to Tillora.',
    icon: Handshake,
  },
  {
    slug: 'privacy-policy',
    title: 'Privacy Policy',
    category: 'Policies',
    description: 'What information we collect, how we use it, and your rights under POPIA & GDPR.',
    icon: UserLock,
  },
  {
    slug: 'security-practices',
    title: 'Security Practices',
    category: 'Security',
    description: 'Technical, organisational, and physical controls protecting Customer Data.',
    icon: ShieldCheck,
  },
  {
    slug: 'acceptable-use-policy',
    title: 'Acceptable Use Policy',
    category: 'Policies',
    description: 'What is permitted and prohibited when using the Services.',
    icon: Gavel,
  },
  {
    slug: 'indemnity-policy',
    title: 'Limitation of Liability & Indemnity Policy',
    category: 'Indemnity',
    description:
      'How liability is limited and how the Customer indemnifies Tillora for loss of data, income or consequential damages.',
    icon: TriangleAlert,
  },
  {
    slug: 'cpa-customer-rights',
    title: 'Your CPA & ECTA Rights',
    category: 'Consumer Rights',
    description:
      'Plain-English summary of your rights under the Consumer Protection Act and ECTA — cooling-off, cancellation, warranties and complaints.',
    icon: Scale,
  },
] as const satisfies readonly LegalDocument[]

/**
 * Comes out as 'customer-terms' | 'privacy-policy' and so on. Annotating the list as
 * LegalDocument[] would turn it into plain string, and LegalPageLayout could no longer rely on
 * finding the slug.
 */
export type LegalSlug = (typeof LEGAL_DOCUMENTS)[number]['slug']

/** The contents of the terms. Their headings in the text are longer. */
export const CUSTOMER_TERMS_SECTIONS = [
  '1. Definitions',
  '2. Interpretation',
  '3. Structure of this Agreement',
  '4. Appointment',
  '5. Duration',
  '6. Goods',
  '7. Risk, Ownership and Delivery',
  '8. Licence',
  '9. General Terms relating to Services',
  '10. Installation Services',
  '11. Client’s Obligations',
  '12. Consideration and Payment Terms',
  '13. Confidentiality',
  '14. Intellectual Property',
  '15. Non-Solicitation',
  '16. Export Regulations',
  '17. Warranties',
  '18. General Indemnities',
  '19. IP Infringement Indemnity',
  '20. Limitation of Liability',
  '21. Breach',
  '22. Events of Default',
  '23. Force Majeure',
  '24. Domicilium',
  '25. Cession and Assignment',
  '26. Sub-Contracting',
  '27. Publicity',
  '28. Protection of Personal Information',
  '29. CPA Warranty',
  '30. Relationship of Parties',
  '31. Governing Law',
  '32. Submission to Jurisdiction',
  '33. Severability',
  '34. Whole Agreement',
  '35. Counterparts',
  '36. Legal Costs',
]

/**
 * The number in each entry is mere wording: "12. Prescribed Fees" leads to #sec-12 because it is
 * the twelfth. A section added or removed here also changes the count that the tests expect.
 */
export const PAIA_MANUAL_SECTIONS = [
  '1. Group of Companies',
  '2. Access to Information',
  '3. Information Required (s51(1)(a))',
  '4. Description of Guide (s10)',
  '5. Voluntary Disclosure',
  '6. Records under Other Legislation',
  '7. Subjects & Categories of Records',
  '8. How to Make a Request',
  '9. POPIA Compliance',
  '10. Personal Information We Process',
  '11. Your Rights as a Data Subject',
  '12. Prescribed Fees',
  '13. Contact',
]
