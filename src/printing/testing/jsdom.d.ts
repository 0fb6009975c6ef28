/**
 * Types only the part of jsdom that the loopback printer uses to parse requests.
 */
declare module 'jsdom' {
  export class JSDOM {
    constructor(text: string, options: { contentType: string })
    window: Window
  }
}
