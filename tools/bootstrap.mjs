// What `npm start`, `npm test` and `npm run bench` do first, with whatever Node the machine has: install the packages
// where the lock file has changed, find or install a browser, then run the tool itself with the project's own Node.
import { spawn, spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const [tool, ...rest] = process.argv.slice(2)
process.chdir(root)

function run(command, args, options = {}) {
  return spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32', ...options }).status ?? 1
}

/** The lock file as it was when its packages were installed. */
const installedLock = join(root, 'node_modules', '.installed-lock.json')

function packagesAreCurrent() {
  const lock = join(root, 'package-lock.json')
  if (existsSync(installedLock)) return readFileSync(installedLock).equals(readFileSync(lock))
  // Somebody has installed them by hand.
  const byHand = join(root, 'node_modules', '.package-lock.json')
  return existsSync(byHand) && statSync(byHand).mtimeMs >= statSync(lock).mtimeMs
}

if (!packagesAreCurrent()) {
  console.log('Installing packages ...')
  const failed = run('npm', ['ci', '--loglevel=error'])
  if (failed) {
    console.error('The packages could not be installed; npm says why above.')
    process.exit(failed)
  }
  copyFileSync(join(root, 'package-lock.json'), installedLock)
}

const bin = join(root, 'node_modules', '.bin')
const env = { ...process.env, PATH: `${bin}${delimiter}${process.env.PATH}` }
const browser = run('node', ['tools/browser.ts'], { env })
if (browser) process.exit(browser)

const child = spawn('node', [`tools/${tool}.ts`, ...rest], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
  env,
})
child.on('exit', (code) => process.exit(code ?? 1))
// Ctrl+C reaches the tool too.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => child.kill())
// When npm is killed, it only kills the shell that it started, so watch for the parent to go.
const parent = process.ppid
setInterval(() => process.ppid === parent || child.kill(), 500)
