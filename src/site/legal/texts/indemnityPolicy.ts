/**
 * Holds the policy that limits the provider's liability and has the customer indemnify it, as a
 * Markdown string with tokens for the company's details. The sections build on each other: the
 * customer's own precautions come first, then the kinds of loss that are excluded, then a ceiling
 * for what remains, and then the indemnity and the waiver. Section 10A cuts across all of these
 * where the Consumer Protection Act applies. The customer confirms the text at registration, so
 * its wording is what that acceptance refers to.
 */
export const INDEMNITY_POLICY = `{draft}

~ IMPORTANT: THIS POLICY LIMITS TILLORA’S LIABILITY AND REQUIRES THE CUSTOMER TO INDEMNIFY TILLORA.

This policy holds between **{name}**, registration number {registration}, VAT number {vat}, of {address} (**"Tillora"**), and the business that uses its services (the **"Customer"**).

The application, the equipment and the support are together the **"Services"**.

## 1. The Services as They Are

The Services are provided as they are and as they are available. Tillora doesn’t promise that:

- they never fail or pause;
- they are free of errors;
- they suit every trade.

## 2. What the Customer Does to Limit Losses

### 2.1 Reporting

- Report a fault as soon as it is noticed, to {email}.
- Say what happened, on which till, and when.

### 2.2 Backups and exports

- Export the records that the business can’t do without.
- Keep these exports outside the application.

### 2.3 Reconciliation and tax

- Compare each day’s takings with the bank and the drawer.
- Check VAT and other figures before they are sent to SARS.

### 2.4 Hardware and power

- Protect devices against surges and power cuts.
- Let a till that has sold without a network connect again before it is moved or reset.

### 2.5 Account security

- Give each person an account or code of their own.
- Switch on the second factor for whoever administers the company.
- Remove people who leave.

### 2.6 Insurance

- Insure devices, stock and cash.
- Consider insurance against lost income and cyber attacks.

**Tillora isn’t liable for losses that these steps would have prevented.**

## 3. What Tillora Isn’t Liable For

As far as the law allows, Tillora isn’t liable for:

- **loss of data;**
- **loss of income or profit;**
- **indirect and consequential damages;**
- wrong or missing records, such as:
  - sales;
  - payments;
  - stock;
  - prices;
  - customers and their points;
  - working hours;
  - accounts;
  - tax figures;
- acts of the Customer’s staff;
- services of others, such as banks and networks.

## 4. The Most That Tillora Pays

For all claims together, Tillora’s liability is limited to **one month’s subscription**, as the Customer paid it last before the claim arose.

## 5. The Customer’s Indemnity

The Customer indemnifies Tillora against claims of others that come from:

- the Customer’s trade, goods and prices;
- data that the Customer has entered or collected;
- a breach of these terms or of the law by the Customer or its users.

## 6. Waiver

The Customer waives claims against Tillora for lost data and lost income, as far as the law allows.

## 7. Output of AI

Suggestions, texts and figures that were made by AI may be wrong. The Customer:

- checks them before using them;
- answers for what it does with them.

## 8. Cyber Attacks and Breaches

Tillora protects the Services as described in the [Security Practices](/legal/security-practices). It isn’t liable for attacks that succeed in spite of that, among them:

- attacks on the Customer’s devices and network;
- stolen or guessed passwords and codes;
- attacks on providers that the Services need.

## 9. Force Majeure

Nobody is liable for what is beyond their control, such as:

- power cuts and failures of networks;
- fire, flood and storm;
- strikes, unrest and war;
- acts of authorities.

## 10. Insurance

Tillora insures its liability with [insurer]. This doesn’t raise the limit in section 4.

## 10A. What the Consumer Protection Act Secures

Where the *Consumer Protection Act* applies, nothing in this policy:

- excludes liability for gross negligence or intent;
- takes away the implied warranty of quality, or the liability for harm by unsafe goods;
- limits another right that the law doesn’t let anybody waive.

These rights are described in [Your CPA & ECTA Rights](/legal/cpa-customer-rights).

## 11. Acknowledgement

By accepting this policy at registration, the Customer confirms that it:

- has read and understood it;
- had the time to ask for advice;
- accepts the limits and the indemnity.

## 12. Severability and Survival

Where a part of this policy is void, the rest stays in force. It goes on to hold after the Services have ended.

## 13. Governing Law

South African law holds, and the courts of South Africa decide.

## 14. Contact

{name}, Legal Department, {address}. E-mail: {email}
`
