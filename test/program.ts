/** Starts the whole built program for a test, with a data folder of its own, and gives access to all that it shows. */
import { fork, type ChildProcess } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import os from 'node:os'
import { delimiter, join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { connect, type Browser, type Page } from 'puppeteer-core'
import { countAsOnline } from './online.ts'

export interface ProgramOptions {
  switches?: string[]
  data?: string
  env?: Record<string, string>
}

const ENTRY = resolve('dist/main/index.js')
const PATH = resolve('test/no-adb') + delimiter + process.env.PATH
export const WAIT_MS = 60_000

export class Program {
  browser!: Browser
  /** The main window's page. */
  page!: Page
  readonly exited: Promise<number | null>
  output = ''
  readonly child: ChildProcess
  readonly data: string
  private lastQuestion = 0

  private constructor(child: ChildProcess, data: string) {
    this.child = child
    this.data = data
    child.stdout?.on('data', (text) => (this.output += text))
    child.stderr?.on('data', (text) => (this.output += text))
    this.exited = new Promise((done) => child.once('exit', done))
  }

  /** Starts the program and doesn't wait for a window. */
  static run({
    switches = [],
    data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-')),
    env,
  }: ProgramOptions = {}): Program {
    const child = fork(ENTRY, switches, {
      silent: true,
      env: { ...process.env, PATH, TOLVANE_DATA: data, DISPLAY: '', LC_ALL: 'en_US.UTF-8', ...env },
    })
    return new Program(child, data)
  }

  /** Starts the program and waits until its main window's page is mounted. */
  static async start(options: ProgramOptions = {}): Promise<Program> {
    const portFile = join(options.data ?? '', 'halvorn', 'browser', 'DevToolsActivePort')
    if (options.data) rmSync(portFile, { force: true })
    const program = Program.run({ ...options, switches: ['--remote-debugging-port=0', ...(options.switches ?? [])] })
    await program.mounted()
    const [port] = readFileSync(join(program.data, 'halvorn', 'browser', 'DevToolsActivePort'), 'utf8').split('\n')
    await program.attach(`http://127.0.0.1:${port}`)
    return program
  }

  private async attach(browserURL: string) {
    this.browser = await connect({ browserURL, defaultViewport: null })
    this.page = (await this.browser.pages()).find((page) => page.url().includes('localhost/index.html'))!
    await countAsOnline(this.page)
  }

  /**
   * Has the main page open one of the program's pages, which has this title. A new window waits for its debuggers, and
   * the first to answer lets it run. Puppeteer may do so before the program serves its pages there, which ends on the
   * browser's error page. So it is disconnected meanwhile, and `page` and `browser` are new afterwards.
   */
  async openWindow(path: string, title: string): Promise<Page> {
    const browserURL = `http://${new URL(this.browser.wsEndpoint()).host}`
    type Listed = { url: string; title: string; webSocketDebuggerUrl: string }
    const list = async () => (await (await fetch(`${browserURL}/json/list`)).json()) as Listed[]
    const opener = (await list()).find(({ url }) => url === this.page.url())!
    await this.browser.disconnect()
    const socket = new WebSocket(opener.webSocketDebuggerUrl)
    const params = { expression: `void open('${path}')`, userGesture: true }
    socket.onopen = () => socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
    await until(async () => (await list()).some((each) => each.url.endsWith(path) && each.title === title), path)
    socket.close()
    await this.attach(browserURL)
    return (await this.browser.pages()).find((page) => page.url().endsWith(path))!
  }

  /** Waits for the main window's page. An earlier run with the same data may have left its own lines in the log. */
  async mounted() {
    const times = () => this.log().split('WINDOW_MOUNTED').length
    const before = times()
    await until(
      () => times() > before,
      () => `the main window; ${this.state()}`,
    )
  }

  /** Describes the program's state, for the message of a wait that timed out. */
  private state(): string {
    const { exitCode } = this.child
    const lastLines = this.log().split('\n').slice(-4).join('\n')
    return `the program ${exitCode === null ? 'runs' : `ended with ${exitCode}`} and said: ${this.output}\n${lastLines}`
  }

  /** The main process's log. */
  log(): string {
    const root = join(this.data, 'halvorn', 'log')
    // As macOS the program leaves out the folder in between.
    const folder = existsSync(join(root, 'main')) ? join(root, 'main') : join(root, 'framework_log', 'main')
    try {
      return readdirSync(folder)
        .map((name) => readFileSync(join(folder, name), 'utf8'))
        .join('')
    } catch {
      return ''
    }
  }

  async logged(text: string) {
    await until(
      () => this.log().includes(text),
      () => `"${text}" in the log; ${this.state()}`,
    )
  }

  /** Reads or calls what is shown outside the windows: `shown('tray', 'menu', 1, 'click')`. */
  async shown<T = unknown>(...path: (string | number)[]): Promise<T> {
    return this.ask<T>(['shown', ...path])
  }

  ask<T>(path: (string | number)[], ...args: unknown[]): Promise<T> {
    const id = ++this.lastQuestion
    return new Promise((done) => {
      const take = (message: { id: number; answer: string | null }) => {
        if (message.id !== id) return
        this.child.off('message', take)
        done(message.answer === null ? (undefined as T) : JSON.parse(message.answer))
      }
      this.child.on('message', take)
      this.child.send({ id, path, args })
    })
  }

  /** Ends the program and leaves its data for a later start. */
  async end() {
    await this.browser?.disconnect()
    this.child.kill()
    await this.exited
  }

  async stop() {
    await this.end()
    rmSync(this.data, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Waits until something is true, and fails with what was waited for. */
export async function until(isTrue: () => unknown, what: string | (() => string), limit = WAIT_MS) {
  const deadline = Date.now() + limit
  while (!(await isTrue())) {
    if (Date.now() > deadline) throw new Error(`Waited in vain for ${typeof what === 'string' ? what : what()}`)
    await wait(20)
  }
}
