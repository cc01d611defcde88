/** Drives WebKitGTK, which has Safari's engine, over the WebDriver protocol. */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { onTestFinished } from 'vitest'
import { PORTS } from '../src/base/common/ports.ts'
import { until } from './program.ts'

/** As WebDriver writes them. */
const KEYS: Record<string, string> = { Backspace: '\uE003', Control: '\uE009', Delete: '\uE017' }

export const hasWebKit = () => ['WebKitWebDriver', 'Xvfb'].every((name) => !spawnSync(name, ['--help']).error)

/** Runs until the test has ended. */
export async function startWebKit() {
  const screen = spawn('Xvfb', ['-displayfd', '1'], { stdio: ['ignore', 'pipe', 'ignore'] })
  // Without it the browser ends too, however far the start has come.
  onTestFinished(() => void screen.kill())
  const [display] = await once(screen.stdout, 'data')
  // The port is this test worker's own, and the site takes another.
  const port = PORTS.webBuild
  const env = { ...process.env, DISPLAY: `:${display}`.trim() }
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], { stdio: 'ignore', env })
  onTestFinished(() => void driver.kill())
  async function call<T>(method: string, path: string, body?: object): Promise<T> {
    const reply = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: body && JSON.stringify(body) })
    const { value } = (await reply.json()) as { value: T }
    if (!reply.ok) throw new Error(`${path}: ${JSON.stringify(value)}`)
    return value
  }
  await until(() => call('GET', '/status').catch(() => false), 'WebKitWebDriver')
  const { sessionId } = await call<{ sessionId: string }>('POST', '/session', { capabilities: {} })
  const session = `/session/${sessionId}`

  return {
    open: (url: string) => call('POST', `${session}/url`, { url }),
    /** The value of an expression in the page. */
    evaluate: (code: string) => call('POST', `${session}/execute/sync`, { script: `return ${code}`, args: [] }),
    /** Letters, and chords such as "Control+a". */
    async press(...chords: string[]) {
      for (const chord of chords) {
        const keys = chord.split('+').map((key) => KEYS[key] ?? key)
        const actions = [
          ...keys.map((value) => ({ type: 'keyDown', value })),
          ...keys.toReversed().map((value) => ({ type: 'keyUp', value })),
        ]
        await call('POST', `${session}/actions`, { actions: [{ type: 'key', id: 'keys', actions }] })
      }
    },
  }
}
