/**
 * Holds the manual on access to records and on personal information, as a Markdown string that is
 * filled with company details before it is read. The first half deals with PAIA: who may ask for a
 * record, on what grounds a request is refused, which records exist and how to ask. The second
 * half deals with POPIA: the conditions of processing, whose information is processed and what
 * rights these people have. The agreement in TERMS sends its readers to this manual at /popia for
 * how personal information is handled.
 */
export const POPIA_MANUAL = `{draft}

~ {capitalName} (“Tillora”), registration number {registration}, VAT number {vat}, of {address}, is committed to protecting personal information in accordance with South African law.

## 1. GROUP OF COMPANIES

{name}, registration number {registration}, is a private body as defined in the Promotion of Access to Information Act 2 of 2000 (PAIA).

## 2. ACCESS TO INFORMATION

2.1 PAIA gives everybody the right to ask a private body for a record where:

- 2.1.1 the record is required for the exercise or protection of a right; and
- 2.1.2 the request follows the procedure of the Act, and no ground for refusal applies.

2.2 This manual says which records we hold and how to ask for them.

2.3 A request is answered within 30 days. The Act allows one extension of up to 30 more, of which we would tell you in time.

2.4 We must or may refuse a request on these grounds:

- the privacy of another person;
- the commercial information of another business;
- information that we hold in confidence for somebody else;
- the safety of people or the protection of property;
- records that are privileged in legal proceedings;
- our own commercial information;
- research of ours or of somebody else.

2.5 Where only part of a record may be refused, you get the rest.

2.6 A refusal is given in writing, with its reasons.

2.7 A record that can’t be found, or doesn’t exist, is confirmed by affidavit.

2.8 Where a request concerns somebody else, we ask that person before we decide.

2.9 Against a refusal you may complain to the Information Regulator within 180 days, or apply to a court.

2.10 Records that are public already need no request.

## 3. INFORMATION REQUIRED UNDER SECTION 51(1)(a)

- 3.1 Information officer: {officer}
- 3.2 Company address: {address}
- 3.3 Company telephone: {phone}
- 3.4 E-mail of the information officer: {plainEmail}

## 4. DESCRIPTION OF GUIDE REFERRED TO IN SECTION 10

The Information Regulator publishes a guide on how to use the Act, in all official languages. It is available at:

- Woodmead North Office Park, 54 Maxwell Drive, Woodmead, Johannesburg
- www.inforegulator.org.za

## 5. VOLUNTARY DISCLOSURE

5.1 What stands on our website, this manual among it, is available without a request.

## 6. RECORDS AVAILABLE IN TERMS OF OTHER LEGISLATION

We hold records under the following laws, as far as they apply to us:

- Basic Conditions of Employment Act 75 of 1997
- Broad-Based Black Economic Empowerment Act 53 of 2003
- Companies Act 71 of 2008
- Compensation for Occupational Injuries and Diseases Act 130 of 1993
- Competition Act 89 of 1998
- Consumer Protection Act 68 of 2008
- Copyright Act 98 of 1978
- Customs and Excise Act 91 of 1964
- Electronic Communications and Transactions Act 25 of 2002
- Employment Equity Act 55 of 1998
- Income Tax Act 58 of 1962
- Labour Relations Act 66 of 1995
- Occupational Health and Safety Act 85 of 1993
- Skills Development Act 97 of 1998
- Tax Administration Act 28 of 2011
- Unemployment Insurance Act 63 of 2001
- Value-Added Tax Act 89 of 1991

## 7. SUBJECTS AND CATEGORIES OF RECORDS HELD

- **Companies Act records:** documents of incorporation, registers of directors and shareholders, minutes
- **Financial records:** annual statements, accounting records, bank statements, invoices
- **Income tax records:** returns, employees’ tax, VAT records
- **Personnel documents:** contracts of employment, leave, pay, disciplinary records
- **Intellectual property:** trade marks, licences, software
- **Marketing and sales:** customer details, quotes, campaigns
- **Contracts:** agreements with customers, suppliers and landlords

## 8. HOW TO MAKE A REQUEST FOR ACCESS

8.1 Fill in Form 2 of the regulations under PAIA and send it to the information officer, whose details stand in section 3. Say which record you want, in which form, and which right you need it for.

8.2 Add proof of who you are. Who asks for somebody else adds proof of the right to do so.

## 9. POPIA COMPLIANCE

9.1 The Protection of Personal Information Act 4 of 2013 (POPIA) says how personal information may be processed.

9.2 We process it under the eight conditions of the Act:

- **Accountability:** our information officer sees to it that the conditions are met.
- **Processing Limitation:** we process lawfully, and no more than the purpose needs.
- **Purpose Specification:** we collect for a defined purpose, and keep information no longer than it or the law asks.
- **Further Processing Limitation:** we use information for nothing that doesn’t go with that purpose.
- **Information Quality:** we keep information complete, correct and up to date.
- **Openness:** we say what we collect, and why.
- **Security Safeguards:** we protect information against loss, damage and unlawful access, and report a breach.
- **Data Subject Participation:** you may see your information, and have it corrected or deleted.

## 10. PERSONAL INFORMATION WE PROCESS

10.1 We process personal information of:

- businesses that use Tillora, and their owners;
- the staff of these businesses;
- their customers, on behalf of the business;
- visitors to our website;
- our suppliers;
- our own staff and those who apply for work.

10.2 It includes names, contact details, identity and tax numbers where the law asks for them, what was bought and paid, and how the application is used.

## 11. YOUR RIGHTS AS A DATA SUBJECT

You have the right to:

- know whether we hold information about you, and see it;
- have it corrected or deleted;
- object to its processing;
- withdraw a consent, such as the one to marketing;
- complain to the Information Regulator.

## 12. PRESCRIBED FEES

A request costs the fee that the regulations under PAIA prescribe, which is [amount]. Nothing is charged for asking after your own personal information.

## 13. CONTACT

For everything about this manual, write to or call:

> Information Officer
> {name}
> {address}
> Email: {plainEmail}
> Tel: {phone}

---

~ © {year} {name}. Registration: {registration}. All rights reserved.
`
