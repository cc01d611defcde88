/** Drives WebKitGTK, which has Safari's engine, over the WebDriver protocol. */
import { spawn, spawnSync } from 'node:child_process'
import { PORTS } from '../src/base/common/ports.ts'
import { until } from './program.ts'

export const hasWebKit = () => ['WebKitWebDriver', 'xvfb-run'].every((name) => !spawnSync(name, ['--help']).error)

export async function startWebKit() {
  // The port is this test worker's own, and the site takes another.
  const port = PORTS.webBuild
  const driver = spawn('xvfb-run', ['-a', 'WebKitWebDriver', `--port=${port}`], { stdio: 'ignore', detached: true })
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
    async stop() {
      await call('DELETE', session)
      process.kill(-driver.pid!)
    },
  }
}
