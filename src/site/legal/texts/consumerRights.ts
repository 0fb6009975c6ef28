/**
 * Holds the plain summary of consumer rights in the markup that blocksOf reads. The numbered
 * headings get ids from their numbers, so "## 4. Six Months’ Warranty" can be reached as #sec-4,
 * and renumbering moves such links. The steps of the complaint are one list because no blank line
 * parts them; after one, a block beginning with "2. " would be set as a paragraph. Their numbers
 * are dropped and counted anew by the browser. [number of business days] has no address behind it
 * and so shows as a gap, while the links with https: open in a new tab.
 */
export const CONSUMER_RIGHTS = `{draft}

This page sums up your rights under the **Consumer Protection Act 68 of 2008** (CPA) and the **Electronic Communications and Transactions Act 25 of 2002** (ECTA). Some of them depend on whether you are a person or a company, and on how large it is. Where this page and the law differ, the law counts.

## 1. Plain Language

You have a right to documents that you can understand. If something in ours is unclear, ask us at {email}.

## 2. Seven Days to Change Your Mind

If you signed up electronically as a consumer, you may cancel within **7 days**, without a reason and without a penalty. Write to {email}. We refund what you have paid within 30 days.

## 3. Cancelling a Fixed Term

You may cancel a fixed-term contract at any time with **20 business days’** notice. We may charge a reasonable penalty. Between 80 and 40 business days before it ends, we tell you so in writing; without an answer from you it goes on from month to month.

## 4. Six Months’ Warranty

Goods must be of good quality, in working order and fit for their purpose. If they aren’t, you may return them within **6 months** of delivery, and choose:

- a repair;
- a replacement;
- your money back.

## 5. Fair Terms

Terms must be fair and reasonable. Those that limit our liability or put a risk on you must be pointed out to you before you agree.

## 6. Clear Prices

You pay the price that was shown, and no more. If two prices are shown for the same thing, the lower one counts, unless it is an obvious error that we have corrected.

## 7. Tax Invoices

You get a record of each payment, and a tax invoice where VAT was charged.

## 8. No Unwanted Marketing

You can stop our marketing at any time and at no cost:

- in your settings, under *Legal & Consent*;
- by a message to {email}.

## 9. Your Data

You may see the personal data that we hold about you, and have it corrected or deleted. The [Privacy Policy](/legal/privacy-policy) says how.

## 10. How to Complain

1. **Tell us:** write to {email}, with what happened and what you would like us to do.
2. **Give us time:** we answer within [number of business days].
3. **Go to the Ombud:** the [Consumer Goods & Services Ombud](https://www.cgso.org.za), telephone 0860 000 272, hears complaints for free.
4. **Go to the Commission:** the [National Consumer Commission](https://thencc.org.za) can investigate.
5. **Go to court:** a consumer court, the Small Claims Court or another court can decide.

## 11. The Information Regulator

Complaints about personal data go to the [Information Regulator](https://inforegulator.org.za), telephone 010 023 5200, e-mail [POPIAComplaints@inforegulator.org.za](mailto:POPIAComplaints@inforegulator.org.za).

## 12. Acknowledgement

When you register, you confirm: *I confirm Tillora has brought my rights under the South African Consumer Protection Act & ECTA to my attention in plain language — including the 7-day cooling-off period, 20-business-day cancellation right, 6-month implied warranty, and the complaints escalation path to the Consumer Goods & Services Ombud.*
`
