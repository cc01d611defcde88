/** Installs Debian packages where the system's package tool may: on Linux, as root. Elsewhere it does nothing. */
import { spawnSync } from 'node:child_process'

export function installWhereAllowed(name: string, ...packages: string[]) {
  if (process.platform !== 'linux' || process.getuid?.() !== 0) return
  console.log(`Installing ${name} ...`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const apt = (...args: string[]) => spawnSync('apt-get', args, { stdio: ['ignore', 'ignore', 'inherit'], env })
  apt('update')
  // After a Ctrl+C, apt-get goes on with what it has begun, and the next start finds it at work.
  apt('install', '-y', '-o', 'DPkg::Lock::Timeout=120', ...packages)
}
