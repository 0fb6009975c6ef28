/**
 * Holds the description of how customer data is protected, as a Markdown string covering access,
 * sign-in, logs, incidents, backups and deletion. It defines no “Customer Data” of its own but
 * takes the meaning from the customer terms, so a wider or narrower definition there changes what
 * this page promises. The customer terms, the indemnity policy and the privacy policy all link
 * here for their details on security. {draft} and {email} are the only tokens in braces, as the
 * company's registered details don't appear.
 */
export const SECURITY_PRACTICES = `{draft}

This page describes how we protect Customer Data, as the [Customer Terms of Service](/legal/customer-terms) define it.

## Platform Controls

Many companies use the same platform, and none sees another’s data:

- each record belongs to one company, and mostly to one branch;
- the database itself checks each request against the rights of whoever asks;
- what a page doesn’t show can’t be fetched past it either.

## Security Controls

### Access

- People get the rights that their work needs, by company and by branch.
- A right that is taken away ends at once, also in an open window.
- Our own staff see a company’s data only to run the platform and to help.

### Signing in

- Passwords are stored as salted hashes.
- A second factor can be switched on. The server then refuses all data until it has been given.
- A till works only on a device that a manager has approved for it.

### Audit log

- Changes of rights, prices and sales are recorded with the person and the time.
- Users can’t change these records.

### Hosts

Servers run at [hosting provider], which secures its buildings, power and hardware.

### Network

The application is reached over encrypted connections only. Servers accept connections only where the application needs them, and whoever fails to sign in too often is shut out for a while.

### Application security

- All input is checked on the server.
- A content policy limits which scripts a page may run.
- Automatic tests try to reach other companies’ data.

### Changes

Each change is tested before it is released. Tills take a new version between two customers.

### What each of us does

- **Hosting provider:** buildings, hardware, network.
- **Tillora:** the application, its database, backups.
- **You:** your users and their rights, your devices, your local network.
- **Your staff:** passwords and codes that nobody else knows.

## Intrusion Detection

We watch for unusual sign-ins and requests. The application records failed attempts, blocks addresses that go on trying, and shows both to our own staff.

## Security Logs

Logs are kept for [period] and are read by those only who need them.

## Incident Management

When data is in danger, we:

- stop the cause;
- find out whose data is concerned;
- tell these companies and the Information Regulator as soon as reasonably possible;
- say what happened and what has changed since.

## Encryption

Data is encrypted on its way, and stored encrypted by our hosting provider.

## Reliability

Tills go on selling without a network. What they have sold is sent as soon as the connection returns.

## Backup and Continuity

### Backups

The database is backed up every [number of hours], and backups are kept for [period].

### Recovery

Every [number of months] we try out that a backup can be restored.

### Your own exports

You can export your products, sales and reports at any time.

## Where Data Is Stored

Customer Data is stored in [country].

## Return and Deletion of Customer Data

After the end of a contract you can export Customer Data for [period]. Then it is deleted, and disappears from the backups within [period].

## Personnel

Our people are bound to confidentiality. Before they begin, their references are checked and they learn how to handle personal data.

## Subprocessors

These companies process Customer Data for us:

- **[hosting provider]:** servers, database and backups;
- **[e-mail provider]:** the sending of e-mails;
- **[SMS provider]:** the sending of SMS messages;
- **[payment provider]:** payments of subscriptions.

## Reporting Security Issues

If you have found a weakness, please tell us first, at {email}. We answer within [period].
`
