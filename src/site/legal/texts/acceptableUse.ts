/**
 * Holds the acceptable use policy in the small markup that blocksOf reads. Blank lines part the
 * blocks, so a list needs one before it and none between its items. {draft} becomes a highlighted
 * notice at the top, and {email} a link to the configured address, or a gap where there is none.
 * The headings have no numbers and so get no ids: a link to one of them would need an id written
 * behind it, as in {#updates}.
 */
export const ACCEPTABLE_USE = `{draft}

This policy says what may and may not be done with the Services. It holds for everybody who uses them.

Words with a capital letter are defined in the [Customer Terms of Service](/legal/customer-terms).

## General Requirements

Whoever uses the Services:

- obeys the law;
- gives correct details of themselves and the business;
- keeps their password and codes to themselves;
- uses only what they have a right to.

## Prohibited Conduct

### Unlawful trade

- selling what the law forbids to sell;
- selling what needs a licence without having one;
- hiding or changing sales to evade tax;
- laundering money.

### Harm to others

- threats, harassment and hate speech;
- content that exploits children;
- pretending to be somebody else.

### Misuse of personal data

- collecting data without a lawful reason;
- looking up customers or colleagues out of curiosity;
- passing data on to people who have no right to it.

### Unwanted messages

- marketing to people who haven’t agreed to it, or have opted out;
- messages that hide who sent them.

### Attacks on the Services

- going around sign-in, rights or limits;
- spreading harmful software;
- overloading the Services;
- testing their security without our written consent.

### Misuse of the software

- copying it, or taking it apart beyond what the law allows;
- reselling it without an agreement;
- using it to build a competing product.

## Reporting Violations

If you see a violation, write to {email}. We look into it, and may suspend whoever is responsible.

## Updates

We may change this policy, and publish the new version here with its date.
`
