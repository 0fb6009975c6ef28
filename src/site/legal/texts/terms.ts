export const TERMS = `{draft}

~ This agreement is between **{name}** (trading as **Tillora**, registration number **{registration}**, VAT number **{vat}**) of {address}, called **“Tillora”** in it, and the Client, who accepts it electronically on registration.

## THE PARTIES AGREE THAT –

### 1. DEFINITIONS

In this agreement the words below have the meaning that stands beside them, and related words a matching one.

1.1. **“Agreement”** means these terms, the schedule of support services and each Order.

1.2. **“Applicable Law”** means the law of the Republic of South Africa that binds a Party.

1.3. **“Business Day”** means a day other than a Saturday, a Sunday or a public holiday in South Africa.

1.4. **“Business Hours”** means 08:00 to 17:00 on a Business Day.

1.5. **“Confidential Information”** means what one Party learns of the other and what is by its nature confidential, among it:

- [trade secrets, prices and plans];
- [software, designs and documentation];
- [data of customers and staff].

[What doesn’t count as Confidential Information.]

1.6. **“Client”** means the business that registers for the Services.

1.7. **“Commencement Date”** means [the day on which the rental begins].

1.8. **“Responsible Party”**, **“Operator”** and **“Data Subject”** have the meanings that POPIA gives them.

1.9. **“CPA”** means the Consumer Protection Act 68 of 2008.

1.10. **“Client Data”** means what the Client and its staff enter into the Software, and what the Software records of the Client’s trade.

1.11. **“Deliverables”** means [what is handed over under an Order].

1.12. **“Documentation”** means [the manuals and help pages of the Software].

1.13. **“ECTA”** means the Electronic Communications and Transactions Act 25 of 2002.

1.14. **“Equipment”** means [the devices that the Client rents].

1.15. **“Fees”** means [what the Client pays, and where the amounts are published].

1.16. **“Force Majeure Event”** has the meaning given in clause 23.

1.17. **“Goods”** means [what is sold or rented under an Order].

1.18. **“Initial Period”** means [the shortest time of rental].

1.19. **“Installation Services”** means the services described in clause 10.

1.20. **“Intellectual Property”** means copyright, trade marks, designs, patents, know-how and all similar rights, registered or not.

1.21. **“Licence”** means the right to use the Software that clause 8 gives.

1.22. **“Losses”** means [which losses, damages and costs are meant].

1.23. **“Order”** means [how Goods and Services are ordered, and when an order binds].

1.24. **“Party”** means Tillora or the Client, and **“Parties”** means both.

1.25. **“Services”** means *Installation Services* and *Support Services*, and all else that Tillora does for the Client under an Order.

1.26. **“Personal Information”** has the meaning that POPIA gives it.

1.27. **“POPIA”** means the Protection of Personal Information Act 4 of 2013.

1.28. **“Premises”** means [the places at which the Equipment stands].

1.29. **“Rental”** means [the amount for the use of the Equipment].

1.30. **“Software”** means the Tillora application for tills, kitchens and back offices.

1.31. **“Support Services”** means the services described in the schedule at the end of this agreement.

1.32. **“Third Party Software”** means [software of others that the Equipment needs].

1.33. **“Users”** means the people whom the Client lets use the Software.

1.34. **“VAT”** means value-added tax under the Value-Added Tax Act 89 of 1991.

### 2. INTERPRETATION

2.1. Headings are for convenience and don’t affect the meaning.

2.2. The singular includes the plural, and the other way round.

2.3. A person includes a company, a trust and any other body.

2.4. A law is meant as it stands at the time, with its regulations.

2.5. “Including” doesn’t limit what stands before it.

2.6. A period in days leaves out the first day and includes the last.

2.7. A day for payment that isn’t a Business Day moves to [the next, or the one before].

2.8. Amounts are in South African rand and [with or without] VAT.

2.9. [Which document counts where two of them differ.]

2.10. [Which clauses go on after the agreement ends.]

### 3. STRUCTURE OF THIS AGREEMENT

3.1. [How these terms, the schedule and each Order belong together.]

3.2. [Whether the Client’s own terms of purchase ever apply.]

### 4. APPOINTMENT

4.1. [What the Client appoints Tillora for.]

4.2. [What belongs to the appointment:]

- [the rental of Equipment];
- [the Licence];
- [Installation Services];
- [Support Services].

### 5. DURATION

5.1. [When the agreement begins, that it runs for at least **the shortest time of rental**, and that either Party may then end it with **the period of notice**.]

5.2. [How a fixed term goes on once it has run out.]

### 6. GOODS

6.1. [Which Goods are rented and which are sold.]

6.2. [Who may replace Goods by others of the same kind.]

6.3. [In which state Goods are handed over, and whether they are sold *voetstoots*.]

6.4. [What the Client may not do with rented Goods.]

6.5. [How rented Goods are given back.]

### 7. RISK, OWNERSHIP AND DELIVERY

7.1. [When the risk in the Goods passes to the Client.]

7.2. [Who owns rented Goods, and when sold Goods become the Client’s.]

7.3. [How the landlord of the Premises learns whose the Goods are.]

7.4. [Who insures the Goods, and that the Client carries an excess of **the amount** or **the percentage** of a claim.]

7.5. [Where and when Goods are delivered.]

7.6. [What the Client checks on delivery, and until when it may report a fault.]

7.7. [What happens where a delivery is late or refused.]

### 8. LICENCE

8.1. [The right to use the Software, and for how long.]

8.2. [For how many branches, terminals and Users it holds.]

8.3. [That it can’t be passed on.]

8.4. [What the Client may not do with the Software.]

8.5. **Updates:** [how new versions reach the Client, and whether it may stay on an old one.]

8.6. [Who keeps the names and passwords of Users safe.]

8.7. [On which devices the Software runs.]

8.8. [Which terms of Third Party Software apply.]

8.9. [How the Client’s use may be checked.]

8.10. [Who owns the Client Data.]

8.11. [How the Client gets its data when the Licence ends.]

8.12. [When the Licence can be suspended.]

### 9. GENERAL TERMS RELATING TO SERVICES

9.1. [With which care Services are rendered.]

9.2. [How Services beyond an Order are agreed and charged.]

### 10. INSTALLATION SERVICES

10.1. [What an installation includes.]

10.2. [What the Client has ready at the Premises: power, network, furniture.]

10.3. [When an installation takes place, and what a wasted journey costs.]

10.4. [When an installation counts as accepted.]

10.5. [Who moves Equipment to other Premises.]

### 11. CLIENT’S OBLIGATIONS

The Client shall:

11.1. [give correct details of its business, and report changes];

11.2. [pay the Fees on time];

11.3. [use the Goods and the Software for its own business only];

11.4. [keep the Equipment clean, dry and undamaged];

11.5. [provide steady power and a network];

11.6. [let nobody but Tillora repair the Equipment];

11.7. [report loss, theft and damage without delay];

11.8. [keep passwords and codes secret];

11.9. [remove the rights of staff who leave];

11.10. [check its prices and VAT settings];

11.11. [check its takings against its bank at the end of each day];

11.12. [keep the records that tax law asks for];

11.13. [let Tillora’s people in during Business Hours];

11.14. [install updates when asked to];

11.15. [obey the law that applies to its trade];

11.16. [name a person whom Tillora can reach].

### 12. CONSIDERATION AND PAYMENT TERMS

12.1. [Which Fees the Client pays.]

12.2. [When invoices are sent.]

12.3. [When an invoice is due.]

12.4. [How it can be paid.]

12.5. [What a debit order covers.]

12.6. [What a returned payment costs.]

12.7. [The deposit, and when it is given back.]

12.8. [That VAT is added at the rate of the day.]

12.9. [How and when Fees go up, and how the Client learns of it.]

12.10. [What is charged for work outside Business Hours.]

12.11. [What is charged for travel.]

12.12. [Until when an invoice can be disputed.]

12.13. [Whether the Client may hold back or set off payments.]

12.14. [The interest on late payments.]

12.15. [When Services are suspended for a late payment.]

12.16. [What it costs to be connected again.]

12.17. [To which debt a payment is counted first.]

### 13. CONFIDENTIALITY

13.1. [That each Party keeps the other’s Confidential Information secret.]

13.2. [For what it may be used.]

13.3. [Who may be told, and on which terms.]

13.4. [What was known before or became public by itself.]

13.5. [What a court or a law demands.]

13.6. [How it is given back or destroyed.]

13.7. [For how long the duty lasts.]

13.8. [What a breach leads to.]

### 14. INTELLECTUAL PROPERTY

14.1. [Whose the Intellectual Property in the Software, the Goods and the Documentation is.]

14.2. [That the Client gets no right to it beyond the Licence, *inter alia* none to copy or change it.]

### 15. NON-SOLICITATION

15.1. [Whether the Parties may hire each other’s staff.]

15.2. [What is owed where one does.]

### 16. EXPORT REGULATIONS

[Whether Goods and Software may leave South Africa.]

### 17. WARRANTIES

17.1. [That each Party may enter into this agreement.]

17.2. [What Tillora warrants of the Goods.]

17.3. [For how long.]

17.4. [What Tillora warrants of the Software.]

17.5. [What Tillora warrants of the Services.]

17.6. [How a fault is reported.]

17.7. [Whether it is repaired, replaced or paid back.]

17.8. [What voids a warranty.]

17.9. [What the makers of Goods warrant.]

17.10. [What isn’t warranted, be it express, implied or *ex lege*.]

17.11. [Which rights the CPA gives in spite of this clause.]

### 18. GENERAL INDEMNITIES

18.1. [Against what the Client indemnifies Tillora.]

18.2. [Against what Tillora indemnifies the Client.]

### 19. INDEMNITY AGAINST INTELLECTUAL PROPERTY INFRINGEMENT

19.1. [What Tillora does where somebody claims that the Software infringes their rights.]

19.2. [What the Client does so that Tillora can answer the claim.]

19.3. [When this indemnity doesn’t apply.]

### 20. LIMITATION OF LIABILITY

20.1. [For which losses no Party is liable.]

20.2. [The most that Tillora is liable for.]

20.3. [Until when a claim must be made.]

20.4. [Which liability can’t be limited by law.]

### 21. BREACH

[How long a Party has to mend a breach after notice, and what the other may do then.]

### 22. EVENTS OF DEFAULT

22.1. [A payment that stays out.]

22.2. [A breach that isn’t mended in time.]

22.3. [The end of the Client’s business, which is when it:]

- [is wound up, or placed in business rescue];
- [stops trading].

22.4. [Details that were false.]

22.5. [Goods that are sold, pledged or taken away.]

22.6. [What Tillora may do in these cases.]

22.7. [What the Client owes then.]

### 23. FORCE MAJEURE

23.1. [Which events free a Party from its duties: *vis major*, *casus fortuitus* and what else counts as *force majeure*, such as long power cuts.]

23.2. [How the other Party is told.]

23.3. [When the agreement can be ended because of it.]

### 24. DOMICILIUM CITANDI ET EXECUTANDI

24.1. Tillora chooses as its *domicilium citandi et executandi*: {address}.

24.2. The Client chooses the address that it gave on registration.

24.3. [How a Party changes its *domicilium*.]

24.4. [When a notice counts as received.]

24.5. [That a notice which did arrive counts, wherever it was sent.]

### 25. CESSION AND ASSIGNMENT

25.1. [Whether the Client may cede its rights.]

25.2. [Whether Tillora may.]

25.3. [What happens when the Client sells its business.]

25.4. [What a change of control means.]

### 26. SUB-CONTRACTING

26.1. [Whether Tillora may use sub-contractors, and that it answers for them.]

### 27. PUBLICITY

27.1. [Whether Tillora may name the Client as a customer.]

27.2. [Whether the Client may use Tillora’s name and logo.]

### 28. THE PROTECTION OF PERSONAL INFORMATION

28.1. Each Party obeys POPIA.

28.2. For the Personal Information of the Client’s own customers and staff the Client is the Responsible Party, and Tillora its Operator, who processes it on the Client’s instructions only and keeps it secure.

28.3. How Tillora processes Personal Information stands in its manual: [/popia](/popia)

### 29. CONSUMER PROTECTION ACT WARRANTY

29.1. [That the Client states whether its assets or yearly turnover reach **the amount of the threshold** under the CPA.]

### 30. RELATIONSHIP OF PARTIES

30.1. This agreement makes the Parties neither partners nor agents or employees of each other.

### 31. GOVERNING LAW

31.1. The law of the Republic of South Africa governs this agreement.

### 32. SUBMISSION TO JURISDICTION

32.1. [Which courts decide, and what the Parties consent to *in terms of* the Magistrates’ Courts Act.]

### 33. SEVERABILITY

33.1. Where a clause is void, the others stay in force.

### 34. WHOLE AGREEMENT, NO AMENDMENT

34.1. This agreement is all that the Parties have agreed on its subject.

34.2. [How it is changed.]

34.3. [How the Client learns of new versions of these terms.]

34.4. [From when on a new version applies.]

34.5. A Party that doesn’t insist on a right at once keeps it.

34.6. [Which statements outside this agreement don’t bind.]

### 35. EXECUTION IN COUNTERPARTS

35.1. [Whether copies signed apart make one agreement.]

### 36. LEGAL COSTS

36.1. [Who pays the costs of recovering a debt, and on which scale.]

---

## Support Services {#support}

### 1. DEFINITIONS {#sup-1}

In this schedule the words below have the meaning that stands beside them.

1.1. **“Contact Centre”** means Tillora’s people who answer at {phone} and {email}.

1.2. **“Incident”** means a fault that keeps the Client from using the Software or the Equipment as described.

1.3. **“Severity”** means how much of the Client’s trade an Incident stops:

- **Severity 1** — [no till of a branch can sell];
- **Severity 2** — [a till or an important part is down, and the branch can go on];
- **Severity 3** — [all other Incidents].

1.4. **“Response Time”** means [from which moment to which it is measured].

1.5. **“Remote Support”** means help by telephone, by message or through a connection that the Client has allowed.

1.6. **“On-site Support”** means help at the Premises.

1.7. **“Support Hours”** and **“After Hours”** mean [the hours of each].

### 2. INTERPRETATION {#sup-2}

Words that this schedule doesn’t define have the meaning that the agreement gives them.

### 3. DURATION {#sup-3}

[From when until when Support Services are rendered.]

### 4. SUPPORT SERVICES {#sup-4}

4.1. [What is included in the Fees.]

4.2. [How an Incident is reported.]

4.3. [Who decides on its Severity.]

4.4. [When help is remote and when on site.]

4.5. [What the Client does before and during support.]

4.6. [How Equipment is swapped.]

4.7. [What is charged for: misuse, fire, water, power surges and the like, *mutatis mutandis* also for Third Party Software.]

4.8. [What training is included.]

4.9. [How planned maintenance is announced.]

4.10. [What isn’t supported.]

4.11. [How the Client complains.]

### 5. SERVICE LEVELS {#sup-5}

[The Response Time for each Severity.]

---

~ © {year} {name}. Registration {registration} · VAT {vat}. All rights reserved. Accepting these terms electronically during account registration binds the Client to them in full.
`
