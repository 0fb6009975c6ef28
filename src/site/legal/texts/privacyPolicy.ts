/**
 * Holds the privacy policy as a Markdown string: what data is processed, for which reasons, who
 * receives it, how long it is kept and what rights people have. The sections depend on each other,
 * since a kind of data in the first list should find its reason, its recipients and its retention
 * further down. The text separates two roles: the company answers for its own data, and processes
 * the data of a business's customers and staff on behalf of that business. The same split stands
 * in clause 28.2 of TERMS.
 */
export const PRIVACY_POLICY = `{draft}

## Scope and Who Is Responsible

This policy holds for {home}, for the Tillora application and for our support. Responsible is **{name}**, registration number {registration}, VAT number {vat}, of {address}. You reach us at {email}.

For the data of its own customers and staff, the business that uses Tillora is responsible. We process that data on its behalf.

## What We Process

- **Account data:** name, e-mail address, telephone number, role and branch.
- **Business data:** company details, VAT and registration numbers, bank details for billing.
- **Trading data:** sales, payments, stock, and who recorded them.
- **Customer data:** names, contact details, points and purchases of people who join a loyalty programme or order by name.
- **Staff data:** working hours, leave and pay, where the business keeps them with us.
- **Device data:** browser, operating system, IP address, and errors that occur.
- **Support data:** messages, calls and, with your consent, what is on your screen.
- **Biometric data:** only from people who switch on signing in by face.

## Why We Process It

### To fulfil our contract

- to run tills, kitchens and back offices;
- to let you sign in, and to help you;
- to send invoices.

### For our legitimate interests

- to find errors and misuse;
- to see which parts of the application are used.

### Because the law asks for it

- to keep tax and accounting records;
- to answer lawful requests of authorities.

### With your consent

Marketing, optional cookies and signing in by face happen only with your consent. You can withdraw it at any time.

## Biometric Data and Facial Recognition

### Signing in by face

Signing in by face is voluntary, and a password always does as well. We keep a row of numbers that describes the face, and no picture of it. It is used for nothing but signing in, and is deleted when you switch this off.

## Security

We protect personal data by technical and organisational means, which are described in the [Security Practices](/legal/security-practices). If data of yours falls into wrong hands, we tell you and the Information Regulator.

## Children

The application is made for businesses. We don’t knowingly collect data of children without the consent of a parent or guardian.

## Who Receives Data

We sell no personal data. We pass it on to:

- **Service providers** who work for us under contract: hosting, e-mail, SMS and payment providers.
- **Partners that you connect**, such as an online shop or a delivery platform.
- **Authorities**, where the law obliges us.

## Transfers to Other Countries

Data is stored in [country]. Where a provider processes it elsewhere, a law or a contract protects it there as the *Protection of Personal Information Act* does.

## How Long We Keep It

We keep data as long as you use the Services, and then for [period]. Tax and accounting records are kept for as long as the law prescribes.

## Your Rights

Under the *Protection of Personal Information Act* you may:

- ask what data we hold about you, and get a copy;
- have it corrected;
- have it deleted when we no longer may keep it;
- object to its processing, marketing above all;
- complain to the [Information Regulator](https://inforegulator.org.za "same tab"), telephone 010 023 5200, at [POPIAComplaints@inforegulator.org.za](mailto:POPIAComplaints@inforegulator.org.za).

For all of these, write to {email}.

## Changes

We publish changes here with the date from which they hold. Of important ones we tell you by e-mail.
`
