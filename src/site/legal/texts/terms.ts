/**
 * Holds the master agreement for rented and sold equipment, the software licence, installation and
 * support, as one Markdown string. Clause 1 fixes the capitalised words on which the later clauses
 * rest, clauses 2 to 36 set out the contract, and a schedule on support follows with a numbering
 * of its own. Each order becomes a separate contract that takes in these terms and the schedule.
 * The client accepts the text electronically on registration, and the tokens in braces supply the
 * company's details.
 */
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

- trade secrets, prices and plans;
- software, designs and documentation;
- data of customers and staff.

What is public, what a Party knew before and what it has worked out by itself isn’t confidential.

1.6. **“Client”** means the business that registers for the Services.

1.7. **“Commencement Date”** means the day on which the Equipment is delivered or the Licence begins, whichever comes first.

1.8. **“Responsible Party”**, **“Operator”** and **“Data Subject”** have the meanings that POPIA gives them.

1.9. **“CPA”** means the Consumer Protection Act 68 of 2008.

1.10. **“Client Data”** means what the Client and its staff enter into the Software, and what the Software records of the Client’s trade.

1.11. **“Deliverables”** means what Tillora makes for the Client and hands over under an Order, such as settings, reports and training material.

1.12. **“Documentation”** means the manuals and help pages of the Software.

1.13. **“ECTA”** means the Electronic Communications and Transactions Act 25 of 2002.

1.14. **“Equipment”** means the tills, printers, screens and other devices that the Client rents under an Order.

1.15. **“Fees”** means what the Client pays for Goods and Services, as the Order says or, where it says nothing, the price list of the day.

1.16. **“Force Majeure Event”** has the meaning given in clause 23.

1.17. **“Goods”** means the Equipment and all else that is sold or rented under an Order.

1.18. **“Initial Period”** means the shortest time of rental, which clause 5 names.

1.19. **“Installation Services”** means the services described in clause 10.

1.20. **“Intellectual Property”** means copyright, trade marks, designs, patents, know-how and all similar rights, registered or not.

1.21. **“Licence”** means the right to use the Software that clause 8 gives.

1.22. **“Losses”** means losses, damages, fines and costs, among them reasonable legal costs.

1.23. **“Order”** means a request for Goods or Services, in writing or in the application; it binds once Tillora has confirmed it.

1.24. **“Party”** means Tillora or the Client, and **“Parties”** means both.

1.25. **“Services”** means *Installation Services* and *Support Services*, and all else that Tillora does for the Client under an Order.

1.26. **“Personal Information”** has the meaning that POPIA gives it.

1.27. **“POPIA”** means the Protection of Personal Information Act 4 of 2013.

1.28. **“Premises”** means the places named in an Order, at which the Equipment stands.

1.29. **“Rental”** means the monthly amount for the use of the Equipment.

1.30. **“Software”** means the Tillora application for tills, kitchens and back offices.

1.31. **“Support Services”** means the services described in the schedule at the end of this agreement.

1.32. **“Third Party Software”** means software of others that the Equipment or the Software needs, such as operating systems and drivers.

1.33. **“Users”** means the people whom the Client lets use the Software.

1.34. **“VAT”** means value-added tax under the Value-Added Tax Act 89 of 1991.

### 2. INTERPRETATION

2.1. Headings are for convenience and don’t affect the meaning.

2.2. The singular includes the plural, and the other way round.

2.3. A person includes a company, a trust and any other body.

2.4. A law is meant as it stands at the time, with its regulations.

2.5. “Including” doesn’t limit what stands before it.

2.6. A period in days leaves out the first day and includes the last.

2.7. A day for payment that isn’t a Business Day moves to the next Business Day.

2.8. Amounts are in South African rand and without VAT unless something else is said.

2.9. Where documents differ, an Order stands over the schedule, and the schedule over these terms.

2.10. Clauses that by their nature go on after the end of this agreement do so, among them those on confidentiality, liability and the protection of Personal Information.

### 3. STRUCTURE OF THIS AGREEMENT

3.1. These terms hold for every Order. Each Order makes a contract of its own, of which these terms and the schedule are a part.

3.2. The Client’s own terms of purchase don’t apply, even where an Order mentions them.

### 4. APPOINTMENT

4.1. The Client appoints Tillora to provide the Goods and Services of each Order, and Tillora accepts.

4.2. The appointment covers, as far as an Order names them:

- the rental of Equipment;
- the Licence;
- Installation Services;
- Support Services.

### 5. DURATION

5.1. This agreement begins when the Client accepts it. Each rental runs for at least **[minimum rental period]** from the Commencement Date, and either Party may then end it in writing, **[notice period]** ahead.

5.2. A fixed term that has run out goes on from month to month, on the same terms, until one Party ends it. For consumers clause 29 and the CPA hold.

### 6. GOODS

6.1. The Order says which Goods are rented and which are sold.

6.2. Tillora may replace Goods by others that do at least the same.

6.3. Goods are handed over in working order. Used Goods are sold *voetstoots*, as far as the law allows it and the Order says that they are used.

6.4. The Client may not sell, pledge, lend, rent out or alter rented Goods, nor take them away from the Premises without Tillora’s consent.

6.5. When a rental ends, the Client gives the Goods back within [number of days], complete and in the state that fair use leaves.

### 7. RISK, OWNERSHIP AND DELIVERY

7.1. The risk in the Goods passes to the Client on delivery, and back to Tillora when rented Goods are returned.

7.2. Rented Goods stay Tillora’s property. Sold Goods become the Client’s once they are paid in full.

7.3. The Client tells the landlord of the Premises in writing whose the rented Goods are, and gives Tillora a copy.

7.4. Tillora insures rented Goods against fire and theft. Of each claim the Client carries an excess of **[excess amount]** or **[excess percentage]**, whichever is more.

7.5. Goods are delivered to the Premises during Business Hours, on a day that the Parties agree.

7.6. The Client checks on delivery that the Goods are complete and undamaged, and reports what can be seen within [number of days]. Faults that can’t be seen are reported when they are found.

7.7. Where a delivery is late, the Client may cancel the Order after it has given Tillora a fair time in writing. Where the Client refuses a delivery without a reason, it pays for the journey.

### 8. LICENCE

8.1. The Client may use the Software for its own business for as long as it pays the Fees for it.

8.2. The Licence holds for the branches, terminals and Users of the Client’s plan.

8.3. The Licence isn’t exclusive, and can’t be passed on or shared.

8.4. The Client may not copy, change, resell or take the Software apart, beyond what the law allows.

8.5. **Updates:** new versions reach the Client over the network and are part of the Licence. An old version is supported until a new one has been available for [number of months].

8.6. The Client keeps the names, passwords and codes of its Users safe, and answers for what is done with them.

8.7. The Software runs on the devices and browsers that the Documentation names.

8.8. For Third Party Software the terms of its makers hold.

8.9. Tillora may check by means of the Software itself whether its use stays within the Licence.

8.10. The Client Data is the Client’s. Tillora uses it to provide the Services, and otherwise only with consent.

8.11. When the Licence ends, the Client can export its data for [number of days]. Tillora then deletes it, but for what the law tells it to keep.

8.12. Tillora may suspend the Licence for as long as Fees stay unpaid after a reminder, or where its use puts others at risk.

### 9. GENERAL TERMS RELATING TO SERVICES

9.1. Tillora renders the Services with reasonable skill and care, by people who know their work.

9.2. Services beyond an Order are agreed in writing first, and charged at the rates of the day.

### 10. INSTALLATION SERVICES

10.1. An installation includes setting up the Equipment, connecting it, and showing that a sale can be made and printed.

10.2. The Client has the Premises ready on the day: furniture, steady power and a network.

10.3. The Parties agree on the day. If Tillora’s people can’t work because the Premises aren’t ready, the Client pays [call-out fee].

10.4. An installation is accepted when the Client signs for it, or sells with it.

10.5. Only Tillora, or who it names, moves Equipment to other Premises; this is charged at the rates of the day.

### 11. CLIENT’S OBLIGATIONS

The Client shall:

11.1. give correct details of its business, and report changes;

11.2. pay the Fees on time;

11.3. use the Goods and the Software for its own business only;

11.4. keep the Equipment clean, dry and undamaged;

11.5. provide steady power and a network;

11.6. let nobody but Tillora repair rented Equipment;

11.7. report loss, theft and damage without delay;

11.8. keep passwords and codes secret;

11.9. remove the rights of staff who leave;

11.10. check its prices and VAT settings;

11.11. check its takings against its drawers and its bank;

11.12. keep the records that tax law asks for;

11.13. let Tillora’s people in during Business Hours, where they have to see to Goods;

11.14. install updates when asked to;

11.15. obey the law that applies to its trade;

11.16. name a person whom Tillora can reach.

### 12. CONSIDERATION AND PAYMENT TERMS

12.1. The Client pays the Fees of its plan and of each Order.

12.2. Tillora sends an invoice by e-mail for each billing period, at its beginning.

12.3. An invoice is due within [number of days] of its date.

12.4. It can be paid by transfer, by debit order or by the means that the application offers.

12.5. A debit order covers the Fees of each period and what else is due under this agreement; the Client may withdraw it in writing.

12.6. For a payment that the bank returns, the Client pays the bank’s costs.

12.7. Where an Order asks for a deposit, Tillora gives it back within [number of days] of the return of the Goods, less what the Client still owes.

12.8. VAT is added at the rate that holds on the day of supply.

12.9. Tillora may change the Fees once a year, and tells the Client in writing at least [notice period] before. The Client may then end this agreement for the day of the change.

12.10. Work outside Business Hours that the Client asks for is charged at the after-hours rate of the day.

12.11. Travel beyond [distance] from Tillora’s nearest office is charged at the rates of the day.

12.12. The Client says within [number of days] of an invoice what is wrong with it, and pays the part that isn’t in dispute.

12.13. As far as the law allows, the Client neither holds back nor sets off payments.

12.14. Late payments bear interest at the rate that the Prescribed Rate of Interest Act 55 of 1975 sets.

12.15. Where a payment is [number of days] late, Tillora may suspend the Services after it has given notice.

12.16. Services begin again once the debt is paid; a visit that this needs is charged at the rates of the day.

12.17. A payment counts first towards costs and interest, and then towards the oldest invoice.

### 13. CONFIDENTIALITY

13.1. Each Party keeps the other’s Confidential Information secret.

13.2. It is used for this agreement only.

13.3. Only staff, advisers and sub-contractors who need it are told, and they are bound to the same secrecy.

13.4. The duty doesn’t cover what was known before, or became public without a breach.

13.5. What a court or a law demands may be told; the other Party hears of it first, where that is allowed.

13.6. When this agreement ends, Confidential Information is given back or destroyed on request, but for what the law tells a Party to keep.

13.7. The duty lasts for [number of years] after the end of this agreement.

13.8. Against a breach the other Party may ask a court for an interdict, besides its claim for damages.

### 14. INTELLECTUAL PROPERTY

14.1. The Intellectual Property in the Software, the Goods and the Documentation belongs to Tillora or its licensors.

14.2. The Client gets no right to it beyond the Licence, *inter alia* none to copy or change it.

### 15. NON-SOLICITATION

15.1. During this agreement and for [number of months] after it, no Party talks the other’s staff into leaving. Whoever answers a public advertisement may be hired.

15.2. A Party that breaks this rule pays the other what it reasonably costs to fill the post again.

### 16. EXPORT REGULATIONS

Rented Goods stay in South Africa unless Tillora agrees otherwise in writing. Whoever takes Goods or Software out of the country obeys the rules on exports.

### 17. WARRANTIES

17.1. Each Party warrants that it may enter into this agreement.

17.2. Tillora warrants that new Goods are free of faults in material and make.

17.3. This warranty holds for [number of months] from delivery, and for rented Goods as long as the rental runs.

17.4. Tillora warrants that the Software does in all that matters what the Documentation says.

17.5. Tillora warrants that the Services are rendered as clause 9 says.

17.6. The Client reports a fault to the Contact Centre, and says what happened and when.

17.7. Tillora repairs what is faulty, or else replaces it or pays it back.

17.8. The warranty doesn’t cover misuse, accidents, power surges, normal wear, or repairs by others.

17.9. What the makers of Goods warrant beyond this, Tillora passes on to the Client.

17.10. Nothing else is warranted, be it express, implied or *ex lege*, as far as the law allows.

17.11. Where the CPA applies, its warranty of quality holds in spite of this clause.

### 18. GENERAL INDEMNITIES

18.1. The Client indemnifies Tillora against claims of others that come from the Client’s trade, its data or its breach of this agreement.

18.2. Tillora indemnifies the Client against claims of others for injury or damage to property that Tillora’s people have caused by negligence at the Premises.

### 19. INDEMNITY AGAINST INTELLECTUAL PROPERTY INFRINGEMENT

19.1. Where somebody claims that the Software infringes their rights, Tillora defends the Client, and pays what a court awards.

19.2. The Client tells Tillora of the claim at once, admits nothing, and lets Tillora answer it.

19.3. This indemnity doesn’t apply where the Client has changed the Software, or joined it with something that Tillora hasn’t supplied.

### 20. LIMITATION OF LIABILITY

20.1. As far as the law allows, no Party is liable for lost profit or for indirect and consequential losses.

20.2. For all claims of a year together Tillora is liable for no more than [amount, or number of months of Fees].

20.3. A claim is made in writing within [number of months] of the day on which the Party learnt of its cause.

20.4. Nothing here limits liability for intent, for gross negligence, or for what the law doesn’t let anybody limit.

### 21. BREACH

A Party in breach has [number of days] from a written notice to mend it. After that the other may demand performance or cancel this agreement, and claim its damages in both cases.

### 22. EVENTS OF DEFAULT

22.1. A payment that stays out after a reminder is an event of default.

22.2. So is another breach that isn’t mended within the time of clause 21.

22.3. So is the end of the Client’s business, which is when it:

- is wound up, or placed in business rescue;
- stops trading.

22.4. So are details on registration that were false and that mattered.

22.5. So is the sale, pledge or removal of rented Goods.

22.6. In these cases Tillora may suspend the Services, cancel this agreement and fetch rented Goods, with an order of court where the Client doesn’t agree.

22.7. The Client then owes what was due until that day, and the reasonable cost of ending a rental before its Initial Period has run out.

### 23. FORCE MAJEURE

23.1. A Party isn’t liable for what *vis major*, *casus fortuitus* or another event of *force majeure* keeps it from doing, such as long power cuts, failures of public networks, fire, flood, strikes and acts of authorities. Debts of money stay due.

23.2. It tells the other Party as soon as it can, and goes on as soon as the event has passed.

23.3. Where the event lasts for more than [number of days], either Party may end the Orders that it concerns.

### 24. DOMICILIUM CITANDI ET EXECUTANDI

24.1. Tillora chooses as its *domicilium citandi et executandi*: {address}.

24.2. The Client chooses the address that it gave on registration.

24.3. A Party changes its *domicilium* to another address in South Africa by a written notice, which holds after [number of days].

24.4. A notice counts as received on the Business Day after an e-mail was sent, and on the day of delivery by hand.

24.5. A notice that did arrive counts, wherever it was sent.

### 25. CESSION AND ASSIGNMENT

25.1. The Client may cede its rights and pass on its duties only with Tillora’s written consent, which isn’t refused without a reason.

25.2. Tillora may do so to whoever takes over its business, and tells the Client.

25.3. When the Client sells its business, the buyer may take over this agreement once it has registered.

25.4. A change of control over the Client is reported to Tillora, and leaves this agreement as it is.

### 26. SUB-CONTRACTING

26.1. Tillora may use sub-contractors, and answers for them as for itself.

### 27. PUBLICITY

27.1. Tillora may name the Client as a customer, until the Client objects.

27.2. The Client uses Tillora’s name and logo only with written consent.

### 28. THE PROTECTION OF PERSONAL INFORMATION

28.1. Each Party obeys POPIA.

28.2. For the Personal Information of the Client’s own customers and staff the Client is the Responsible Party, and Tillora its Operator, who processes it on the Client’s instructions only and keeps it secure.

28.3. How Tillora processes Personal Information stands in its manual: [/popia](/popia)

### 29. CONSUMER PROTECTION ACT WARRANTY

29.1. The Client warrants that the details it gave of its assets and yearly turnover are right. Where neither reaches the threshold under the CPA, which is **[threshold amount]**, the Act protects the Client as a consumer.

### 30. RELATIONSHIP OF PARTIES

30.1. This agreement makes the Parties neither partners nor agents or employees of each other.

### 31. GOVERNING LAW

31.1. The law of the Republic of South Africa governs this agreement.

### 32. SUBMISSION TO JURISDICTION

32.1. The courts of South Africa decide. *In terms of* section 45 of the Magistrates’ Courts Act 32 of 1944 the Parties consent to the magistrate’s court that has jurisdiction over the Client; each may still go to a higher court.

### 33. SEVERABILITY

33.1. Where a clause is void, the others stay in force.

### 34. WHOLE AGREEMENT, NO AMENDMENT

34.1. This agreement is all that the Parties have agreed on its subject.

34.2. It is changed in writing only, which includes an electronic acceptance of a new version.

34.3. Of a new version of these terms the Client learns by e-mail and in the application.

34.4. It holds from [notice period] after that, unless the Client has ended this agreement before.

34.5. A Party that doesn’t insist on a right at once keeps it.

34.6. Statements that aren’t in this agreement don’t bind, as far as the law allows.

### 35. EXECUTION IN COUNTERPARTS

35.1. Copies that the Parties accept or sign apart from each other make one agreement.

### 36. LEGAL COSTS

36.1. A Party that has to be taken to court for a debt pays the other’s legal costs, on the scale that the court sets.

---

## Support Services {#support}

### 1. DEFINITIONS {#sup-1}

In this schedule the words below have the meaning that stands beside them.

1.1. **“Contact Centre”** means Tillora’s people who answer at {phone} and {email}.

1.2. **“Incident”** means a fault that keeps the Client from using the Software or the Equipment as described.

1.3. **“Severity”** means how much of the Client’s trade an Incident stops:

- **Severity 1** — no till of a branch can sell;
- **Severity 2** — a till or an important part is down, and the branch can go on;
- **Severity 3** — all other Incidents.

1.4. **“Response Time”** means the time from the report of an Incident until somebody begins to work on it, counted in Support Hours.

1.5. **“Remote Support”** means help by telephone, by message or through a connection that the Client has allowed.

1.6. **“On-site Support”** means help at the Premises.

1.7. **“Support Hours”** and **“After Hours”** mean Business Hours, and all other hours.

### 2. INTERPRETATION {#sup-2}

Words that this schedule doesn’t define have the meaning that the agreement gives them.

### 3. DURATION {#sup-3}

Support Services are rendered from the Commencement Date for as long as the Client pays the Fees.

### 4. SUPPORT SERVICES {#sup-4}

4.1. Remote Support during Support Hours is included in the Fees, and so are repairs of rented Equipment after fair use.

4.2. An Incident is reported to the Contact Centre, or in the application under Support.

4.3. Tillora decides on its Severity, after it has heard what the Client can’t do.

4.4. Help is remote first. Where that isn’t enough, it is given on site.

4.5. The Client tries what the Documentation suggests, and has somebody at hand who knows the till.

4.6. Rented Equipment that can’t be repaired on the spot is swapped for other that does the same.

4.7. Work is charged at the rates of the day where its cause is misuse, fire, water, a power surge or the like. This holds *mutatis mutandis* for Third Party Software.

4.8. Training on the day of installation is included; more can be ordered.

4.9. Planned maintenance is announced at least [notice period] before, and takes place outside the usual hours of trade where possible.

4.10. Devices and software that Tillora hasn’t supplied or approved aren’t supported.

4.11. Who isn’t content with support writes to {email}, and gets an answer within [number of days].

### 5. SERVICE LEVELS {#sup-5}

The Response Time is [time] for Severity 1, [time] for Severity 2 and [time] for Severity 3.

---

~ © {year} {name}. Registration {registration} · VAT {vat}. All rights reserved. Accepting these terms electronically during account registration binds the Client to them in full.
`
