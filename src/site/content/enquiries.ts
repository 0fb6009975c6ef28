/** What visitors may choose in the contact form, in its order. */
export const ENQUIRIES = {
  demo: 'Request a Demo',
  beta: 'Beta Testing - 1 Year Free License',
  pricing: 'Pricing Enquiry',
  support: 'Technical Support',
  partnership: 'Partnership',
  other: 'Other',
}

export type EnquiryKind = keyof typeof ENQUIRIES
