// Web standards, `Buffer` and `node:crypto` only, here and in every function: the hosted service has a runtime of its own.
import type { z } from 'zod'
import type { Account, AccountChange } from '../../auth/accounts'
import type { Invitation } from '../../auth/emailLinks'
import type { Sql } from '../../db/database'
import type { Caller } from '../../identity'
import type { Email, Message } from '../../outbox'

/**
 * Who may call a function, checked before it runs: `anyone`, any signed-in user, or users with one of these
 * roles. `arriving` also lets in who still owes the code of his second factor; to all others he is nobody. The
 * server itself may call them all.
 */
export type Access = 'anyone' | 'arriving' | 'signed-in' | { roles: readonly string[] }

/** The sign-in accounts, changed within the function's transaction. A person's `profiles` row is the function's own to write. */
export interface Accounts {
  find(by: 'id' | 'email' | 'phone', value: string): Promise<Account | undefined>
  create(change: AccountChange & { id?: string }): Promise<Account>
  change(id: string, change: AccountChange): Promise<Account>
  /** Makes the account, unless an earlier invitation did, and mails its owner the link that lets him choose a password. */
  invite(invited: Invitation): Promise<Account>
  /**
   * A one-time token for somebody whom the function has recognised, such as by his passkey. His page exchanges it for a
   * session, which still owes the code of his second factor.
   */
  signInToken(id: string): Promise<string>
  /** Mails the owner of a confirmed account the link to a new password. */
  mailNewPassword(account: Account): Promise<void>
  remove(id: string): Promise<void>
}

export interface FunctionCall<Input> {
  input: Input
  request: Request
  /** What follows the function's name in the address, such as "/orders/7"; empty without it. */
  path: string
  /**
   * The open transaction, past all row rules. It is committed with every reply. While it is open nobody else
   * is served by the embedded database: no calls to other services and no waiting in here.
   */
  sql: Sql
  caller: Caller
  /** The network address of the caller, for counting attempts. */
  address: string
  accounts: Accounts
  sendEmail(message: Email): Promise<void>
  sendSms(message: Message): Promise<void>
  /** The full address of one of the application's pages, for a link in a message. */
  pageUrl(path: string): string
  /** Signs a token that the backend's own doors accept, live channels too. */
  signToken(claims: Record<string, unknown>, secondsToLive: number): Promise<string>
  /** The address, on this server, under which anybody can fetch a stored file for so long. */
  signFile(bucket: string, path: string, secondsToLive: number): Promise<string>
  /**
   * Stores a file in a public bucket as the caller's own, who may then remove it as if he had uploaded it. Gives its
   * address on this server. The last thing that a function does: a refusal after it would leave the content behind.
   */
  storeFile(bucket: string, path: string, content: Blob): Promise<string>
  /** Removes what lies below a folder of a bucket. Like `storeFile` the last thing that a function does. */
  removeFolder(bucket: string, folder: string): Promise<void>
  /** Keeps what was written so far even when the function refuses later: a wrong PIN stays counted. */
  keep(): Promise<void>
  setting(name: string): string | undefined
  /** What `ask` returned. */
  answer: unknown
  /**
   * A short transaction of its own, for what is known only once a streamed reply has been read. Not before: until the reply
   * begins, the function's own is open.
   */
  afterwards(work: (sql: Sql) => Promise<unknown>): Promise<void>
}

export interface AskCall<Input>
  extends Pick<FunctionCall<Input>, 'input' | 'request' | 'address' | 'setting'> {
  /** One short query, past all row rules: it has to ask itself what the caller may see, such as `access.branches`. */
  read<Row>(text: string, params?: readonly unknown[]): Promise<Row[]>
  /** One short transaction: whether the caller may is asked before somebody pays for an answer. */
  inTransaction<Result>(
    work: (call: Pick<FunctionCall<Input>, 'sql' | 'caller'>) => Promise<Result>,
  ): Promise<Result>
  /** Where this backend answers its clients, without a slash at the end. */
  backendUrl: string
  /** Part of a stored file, past all rules too; null when it is gone. */
  readFile(
    bucket: string,
    path: string,
    begins: number,
    length: number,
  ): Promise<Uint8Array<ArrayBuffer> | null>
}

/** `Input` is the schema of the body (or, for GET, of the query), from which callers learn what to send. */
export interface ServerFunction<Input extends z.ZodType = z.ZodType, Reply extends object = object> {
  access: Access
  input: Input
  /**
   * Runs before the transaction begins: the place to ask another service. `run` gets what it returns as its
   * `answer`.
   */
  ask?(call: AskCall<z.output<Input>>): Promise<unknown>
  /** Answers a `Response`, or a value that is sent as JSON. Callers know its type, so say it where rows are read. */
  run(call: FunctionCall<z.output<Input>>): Promise<Reply>
}

export function serverFunction<Input extends z.ZodType, Reply extends object>(
  definition: ServerFunction<Input, Reply>,
): ServerFunction<Input, Reply> {
  return definition
}

/**
 * Says no: what the function wrote since its start or its last `keep` is undone, and the caller reads the
 * text. Status 200 unless the caller must tell the refusal by its status.
 */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly more: Record<string, unknown> = {},
    readonly status = 200,
  ) {
    super(message)
  }
}
