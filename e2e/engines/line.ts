import type { IncomingMessage, Server, ServerResponse } from 'node:http'

/** The line between the browser and the backend, which breaks when a journey says so: each browser has words of its own for it. */
export class Line {
  isDown = false
  private cut: string | null = null

  /** The backend does what it is asked next at this path, and its answer breaks in the middle. */
  cutNextAnswerOf(path: string): void {
    this.cut = path
  }

  lead(server: Server): void {
    const emit = server.emit.bind(server)
    // A listener could not keep the others from a request.
    server.emit = (event: string, ...what: unknown[]) => {
      if (event !== 'request' || !this.isDown) return emit(event, ...what)
      ;(what[0] as IncomingMessage).socket.destroy()
      return true
    }
    server.prependListener('request', (request: IncomingMessage, response: ServerResponse) => {
      if (!this.cut || request.method !== 'POST' || !request.url?.includes(this.cut)) return
      this.cut = null
      const { write, end } = response
      const chunks: Buffer[] = []
      const keep = (chunk: unknown) => {
        if (typeof chunk === 'string' || chunk instanceof Uint8Array)
          chunks.push(Buffer.from(chunk as string))
      }
      response.write = ((chunk: unknown) => {
        keep(chunk)
        return true
      }) as typeof write
      response.end = ((chunk: unknown) => {
        keep(chunk)
        const whole = Buffer.concat(chunks)
        const half = whole.subarray(0, Math.ceil(whole.length / 2))
        if (!response.headersSent) response.setHeader('content-length', whole.length)
        write.call(response, half, 'utf8', () => request.socket.destroy())
        return response
      }) as typeof end
    })
  }
}
