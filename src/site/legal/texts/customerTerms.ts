/**
 * Holds the customer contract for the application as one Markdown string, from registration and
 * data through payment and liability to governing law. Company details stand in it as tokens in
 * braces, such as {name} or {email}, which are plain characters here because a template literal
 * fills in only what follows a dollar sign. A page that shows the text therefore has to replace
 * the tokens and turn the Markdown into headings and links. The wording ties in with the other
 * legal texts: it hands rented equipment to the agreement at /terms, and its meaning of “Customer
 * Data” is the one that the security page relies on.
 */
export const CUSTOMER_TERMS = `{draft}

These terms hold between you, the **“Customer”**, and Tillora for the use of the application and all that belongs to it, the **“Services”**, which you find at {home}.

## The Contract

### These terms

The Services are provided by **{name}**, registration number {registration}, VAT number {vat}, of {address}. Where you also rent equipment, the master agreement at [/terms](/terms) holds for it.

### Who accepts them

Whoever registers a business accepts these terms for it, and confirms that they may do so.

### Changes

We announce a change of these terms [notice period] before it holds. If you don’t agree, you may cancel until then.

## The Customer and Its Data

### The Customer

The Customer is the business that was registered, with all its branches.

### Authorised users

You decide who uses the Services for you, and with which rights. What your users do counts as done by you.

### Customer Data

**“Customer Data”** is what you and your users enter, and what the Services record of your trade.

### Subscriptions

Your plan says what you may use, such as the number of branches and terminals. What you add later is charged from the day on which you add it.

### Trials and beta features

A trial ends by itself unless you choose a plan. Features that are marked as beta may change or go.

### Feedback

We may use your suggestions without owing you anything for them.

## The Platform and Privacy

### The platform

We go on improving the Services, and may change how they look and work. We don’t take away what your plan promises without notice.

### Privacy

The [Privacy Policy](/legal/privacy-policy) says how we handle personal data.

## Your Responsibilities

### Use of the Services

You use the Services within the law and within the [Acceptable Use Policy](/legal/acceptable-use-policy).

### Your business

You answer for your prices, your VAT, your records and what you promise your own customers.

### What we may remove

We may remove content that breaks the law or these terms. Where we can, we tell you first.

## Payment

### Fees

Fees are due in advance for each billing period. They are paid by transfer or by the means that the subscription page offers. Late payments bear interest at the rate that the law prescribes.

### Suspension

Where a payment stays out after a reminder, we may suspend the Services until it arrives. Your data is kept meanwhile for [period].

### Credits

What we owe you is set off against your next invoice, or paid out if there is none.

## Consumer Protection

### Electronic cooling-off

A consumer who signs up electronically may cancel within 7 days, without a reason and without a penalty. Write to {email}.

### Cancelling a fixed term

A consumer may cancel a fixed term at any time with 20 business days’ notice. We may charge a reasonable penalty for what was given on the strength of the full term.

### Notice of renewal

Between 80 and 40 business days before a fixed term ends, we write to you about its end, any changes, and your choices.

### Implied warranty

Goods that we sell carry the warranty of quality that the law implies, for six months after delivery.

### What the law secures

Nothing in these terms takes away a right that the *Consumer Protection Act* gives you. Your rights in plain words are in [Your CPA & ECTA Rights](/legal/cpa-customer-rights), and the [Consumer Goods & Services Ombud](https://www.cgso.org.za) hears complaints.

### Opting out of marketing

You can stop our marketing at any time, in your settings under *Legal & Consent* or by a message to {email}.

## Our Responsibilities

### Providing the Services

We keep the Services available and help you when they aren’t. Support answers from Monday to Friday, 08:00 to 17:00, except on public holidays. We aim at an availability of [percentage] in each month, without planned maintenance.

### Protecting Customer Data

We protect Customer Data as described in the [Security Practices](/legal/security-practices).

## Ownership

### What is ours

The Services, with their software, design and names, belong to us or our licensors. You get the right to use them while you subscribe.

### What is yours

Customer Data is yours. We use it to provide the Services, and for nothing that you haven’t agreed to.

## Term and Termination

### Term

The contract begins when you register and runs until one of us ends it.

### Termination

You may cancel on your subscription page. We may end the contract [notice period] ahead, or at once after a serious breach.

### What follows

You can export Customer Data for [period] after the end. Then we delete it, but for what the law tells us to keep.

## Disclaimer of Warranties

We warrant what these terms say, and what the law doesn’t let us exclude.

BEYOND THAT, THE SERVICES ARE PROVIDED AS THEY ARE AND AS THEY ARE AVAILABLE, WITHOUT ANY WARRANTY, EXPRESS OR IMPLIED.

## Limitation of Liability

AS FAR AS THE LAW ALLOWS, TILLORA ISN’T LIABLE FOR LOST DATA, LOST INCOME, LOST PROFIT OR CONSEQUENTIAL DAMAGES.

IN ALL OTHER CASES TILLORA’S LIABILITY IS LIMITED TO [AMOUNT].

## Indemnity

### By us

We indemnify you against claims that the Services infringe somebody’s intellectual property.

### By you

You indemnify us against claims that come from your data, your trade or your breach of these terms.

## Confidentiality

### The duty

Each of us keeps secret what the other has told in confidence, and uses it for this contract only.

### Exceptions

The duty doesn’t cover what is public, what was known before, and what a law or a court demands.

## General Provisions

### Publicity

We may name you as a customer. If you don’t want that, write to {email}.

### Notices

We write to the e-mail address of your account. You write to {email}.

### Transfer

You may pass this contract on with our consent only. We may pass it on to whoever takes over our business, and tell you before.

### Severability

Where a provision is void, the others stay in force.

### Governing law

South African law holds, and the courts of South Africa decide.
`
