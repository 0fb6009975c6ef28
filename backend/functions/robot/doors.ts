/** The ways into the backend that tills and pages have. Past these rules the robot changes nothing. */
export interface Doors {
  /** Asks a server function; a refusal comes as a `Refused`. */
  call<Reply = Record<string, unknown>>(name: string, body: object): Promise<Reply>
  /** Asks a procedure as pages do. */
  rpc<Result>(name: string, args: object): Promise<Result>
  read<Row>(query: string): Promise<Row[]>
  insert<Row>(table: string, rows: object | object[]): Promise<Row[]>
  /** The rows that it has reached: row rules refuse without an error. */
  update<Row>(query: string, change: object): Promise<Row[]>
  remove<Row>(query: string): Promise<Row[]>
  /** The sign-in pages. */
  auth(path: string, request?: { method?: string; body?: object }): Promise<Response>
  /** The same doors for somebody else. */
  as(token: string): Doors
}

/** The backend said no, and in which words. */
export class Refused extends Error {
  constructor(
    message: string,
    readonly status: number,
    readonly reply: Record<string, unknown>,
  ) {
    super(message)
  }
}

export interface Address {
  url: string
  /** Says which deployment is meant; no secret. */
  apiKey: string
  /** Ends whatever still runs when the robot's time is up. */
  signal: AbortSignal
}

export function doorsOf(address: Address, token: string): Doors {
  const { url, apiKey, signal } = address

  const send = (path: string, method: string, body?: object) =>
    fetch(`${url}${path}`, {
      method,
      signal,
      redirect: 'manual',
      headers: {
        apikey: apiKey,
        authorization: `Bearer ${token}`,
        'content-type': 'application/json',
        prefer: 'return=representation',
      },
      body: body && JSON.stringify(body),
    })

  async function ask<Reply>(path: string, method: string, body?: object): Promise<Reply> {
    const response = await send(path, method, body)
    const text = await response.text()
    const reply = parse(text)
    const record = isRecord(reply) ? reply : {}
    if (!response.ok || record.ok === false || record.success === false) {
      const reason = [record.error, record.message, text].find((it) => typeof it === 'string' && it)
      throw new Refused(String(reason ?? `HTTP ${response.status}`), response.status, record)
    }
    return reply as Reply
  }

  return {
    call: (name, body) => ask(`/functions/v1/${name}`, 'POST', body),
    rpc: (name, args) => ask(`/rest/v1/rpc/${name}`, 'POST', args),
    read: (query) => ask(`/rest/v1/${query}`, 'GET'),
    insert: (table, rows) => ask(`/rest/v1/${table}`, 'POST', rows),
    update: (query, change) => ask(`/rest/v1/${query}`, 'PATCH', change),
    remove: (query) => ask(`/rest/v1/${query}`, 'DELETE'),
    auth: (path, { method = 'POST', body } = {}) => send(`/auth/v1/${path}`, method, body),
    as: (other) => doorsOf(address, other),
  }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
