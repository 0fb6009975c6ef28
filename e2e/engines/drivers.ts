/*
 * Starts Firefox through Puppeteer, or WebKit through its WebDriver server, and puts both behind
 * one `Driver`, so that a journey is written once for either. `missingFor` can tell beforehand
 * which packages an engine lacks. Firefox is launched directly; WebKit needs a virtual display
 * first, then the driver server on a free port, and a session only when that server answers.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { createServer } from 'node:net'
import { launch } from 'puppeteer-core'
import { Builder, By, Key } from 'selenium-webdriver'

/** What journeys need of a browser, whichever protocol it speaks. */
export interface Driver {
  open(address: string): Promise<void>
  /** Runs the text of a function's body in the page, and brings back what it returns. */
  run(body: string, ...values: unknown[]): Promise<unknown>
  /** Presses it as a person does: browsers allow more during a real click. */
  click(selector: string): Promise<void>
  /** `\n` is Enter, `\t` the tabulator. */
  type(text: string): Promise<void>
  picture(): Promise<Buffer>
  close(): Promise<void>
}

export const ENGINES = ['firefox', 'webkit'] as const
export type Engine = (typeof ENGINES)[number]

/** A till's screen. */
const SIZE = { width: 1366, height: 768 }

const FIREFOX = '/usr/bin/firefox-esr'
const WEBKIT_DRIVER = '/usr/bin/WebKitWebDriver'
const DISPLAY_SERVER = '/usr/bin/Xvfb'

/**
 * The paths are the same constants that the start functions run, so the check and the start cannot
 * drift apart.
 */
const NEEDED: Record<Engine, Record<string, string>> = {
  firefox: { [FIREFOX]: 'firefox-esr' },
  webkit: { [WEBKIT_DRIVER]: 'webkit2gtk-driver', [DISPLAY_SERVER]: 'xvfb' },
}

/** The packages of Debian that this machine lacks. */
export const missingFor = (engine: Engine): string[] =>
  Object.entries(NEEDED[engine]).flatMap(([file, name]) => (existsSync(file) ? [] : [name]))

async function startFirefox(): Promise<Driver> {
  const browser = await launch({
    browser: 'firefox',
    executablePath: FIREFOX,
    headless: true,
    defaultViewport: SIZE,
  })
  const page = await browser.newPage()
  return {
    open: async (address) => void (await page.goto(address, { waitUntil: 'domcontentloaded' })),
    // Puppeteer evaluates a string as an expression, so the body is wrapped in a function to make
    // `return` and `arguments` work as they do with WebDriver's `executeScript`. Values travel as
    // JSON: a RegExp, for example, would arrive as an empty object.
    run: (body, ...values) => page.evaluate(`(function () {${body}}).apply(null, ${JSON.stringify(values)})`),
    click: (selector) => page.click(selector),
    async type(text) {
      for (const key of text) {
        if (key === '\n') await page.keyboard.press('Enter')
        else if (key === '\t') await page.keyboard.press('Tab')
        else await page.keyboard.type(key)
      }
    },
    picture: async () => Buffer.from(await page.screenshot()),
    close: () => browser.close(),
  }
}

async function startWebKit(): Promise<Driver> {
  // With `-displayfd 1` Xvfb picks a free display by itself and writes its number to stdout, so
  // runs side by side do not collide.
  const display = spawn(DISPLAY_SERVER, ['-displayfd', '1', '-screen', '0', '1600x1000x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const number = await new Promise<string>((resolve) =>
    display.stdout.once('data', (text) => resolve(String(text).trim())),
  )
  const port = await freePort()
  const server = spawn(WEBKIT_DRIVER, [`--port=${port}`], {
    stdio: 'ignore',
    env: { ...process.env, DISPLAY: `:${number}`, GDK_BACKEND: 'x11' },
  })
  const stop = () => [server, display].forEach((child: ChildProcess) => void child.kill())
  // Two processes are running by now, and the caller has no `Driver` yet to close them with. A
  // failure in any step below therefore stops them before it is passed on.
  try {
    await answers(port)
    const driver = await new Builder()
      .usingServer(`http://127.0.0.1:${port}`)
      .withCapabilities({ browserName: 'MiniBrowser' })
      .build()
    await driver
      .manage()
      .window()
      .setRect({ x: 0, y: 0, ...SIZE })
    return {
      open: (address) => driver.get(address),
      run: (body, ...values) => driver.executeScript(body, ...values),
      click: (selector) => driver.findElement(By.css(selector)).click(),
      async type(text) {
        const keys = text.replaceAll('\n', Key.ENTER).replaceAll('\t', Key.TAB)
        await driver.actions().sendKeys(keys).perform()
      },
      picture: async () => Buffer.from(await driver.takeScreenshot(), 'base64'),
      async close() {
        // Both processes are killed even when `quit` fails, and its error still reaches the
        // caller.
        await driver.quit().finally(stop)
      },
    }
  } catch (error) {
    stop()
    throw error
  }
}

const freePort = () =>
  new Promise<number>((resolve) => {
    // Port 0 lets the system choose. The promise resolves only after the server has closed, since
    // the driver could not listen on a port that is still held here.
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number }
      server.close(() => resolve(port))
    })
  })

async function answers(port: number): Promise<void> {
  for (let tries = 0; tries < 300; tries++) {
    // Any HTTP response counts as up, even an error status; only a failed request is tried again.
    // 300 tries with pauses of 100 ms allow for about 30 seconds.
    const isUp = await fetch(`http://127.0.0.1:${port}/status`).then(
      () => true,
      () => false,
    )
    if (isUp) return
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  throw new Error('WebKitWebDriver does not answer')
}

export const startBrowser = (engine: Engine): Promise<Driver> =>
  engine === 'firefox' ? startFirefox() : startWebKit()
