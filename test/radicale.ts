/** Runs Radicale, a real CalDAV server, with one user and a folder of its own. */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { until } from './program.ts'

/**
 * If the command can't be found, `spawnSync` doesn't throw but gives a null status, which counts
 * as not installed.
 */
export const hasRadicale = () => spawnSync('radicale', ['--version']).status === 0

export async function startRadicale(user: string, password: string) {
  const folder = mkdtempSync(join(tmpdir(), 'radicale-'))
  writeFileSync(join(folder, 'users'), `${user}:${password}`)
  // Port 0 has the system pick a free port. The probe must be closed again before Radicale can
  // listen there.
  const probe = createServer().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const { port } = probe.address() as AddressInfo
  await once(probe.close(), 'close')

  const options = {
    'server-hosts': `127.0.0.1:${port}`,
    'storage-filesystem-folder': join(folder, 'collections'),
    'auth-type': 'htpasswd',
    'auth-htpasswd-filename': join(folder, 'users'),
    'auth-htpasswd-encryption': 'plain',
    'auth-delay': '0',
  }
  const switches = Object.entries(options).map(([name, value]) => `--${name}=${value}`)
  const server = spawn('radicale', [...switches, '--config'], { stdio: 'ignore' })
  // Listened for from the start, so that `stop` doesn't wait forever for a server that has already
  // ended.
  const exited = once(server, 'exit')
  const headers = { authorization: `Basic ${btoa(`${user}:${password}`)}` }
  const send = (method: string, path: string, body?: string) =>
    fetch(`http://127.0.0.1:${port}/${user}/${path}`, { method, headers, body })
  // An error status will do too, since `fetch` rejects only when no answer comes; that becomes
  // false and is tried again.
  await until(() => send('OPTIONS', '').catch(() => false), 'Radicale')

  return {
    /** By a dotted name, as the login form wants it. */
    url: `http://radicale.localhost:${port}`,
    /** A request below the user's home collection. */
    async send(method: string, path: string, body?: string) {
      // This calls the outer `send`, not itself, because a method's name is no variable inside it.
      const { ok, status } = await send(method, path, body)
      if (!ok) throw new Error(`Radicale answers ${method} ${path} with ${status}`)
    },
    // Waits for the exit before it removes the folder, which the server uses until then.
    async stop() {
      server.kill()
      await exited
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
