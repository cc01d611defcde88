// What `npm start`, `npm test` and `npm run bench` do first, with whatever Node the machine has: install the packages
// where the lock file has changed, find or install a browser, then run the tool itself with the project's own Node.
// An old Node must be able to read this file, so that it can say what is needed: write no `??` and no `?.` here.
import { spawn, spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const [tool, ...rest] = process.argv.slice(2)
process.chdir(root)

// Ctrl+C reaches npm and the tool too, and this ends after them: the next `npm start` mustn't meet npm still at work.
process.on('SIGINT', () => {})

function run(command, args, options = {}) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32', ...options })
  return status === null ? 1 : status
}

/** The lock file as it was when its packages were installed. */
const installedLock = join(root, 'node_modules', '.installed-lock.json')

/** npm's own list of what it has installed. */
const installedPackages = join(root, 'node_modules', '.package-lock.json')

/** The install script of the package `node` puts the program there. */
const ownNode = join(root, 'node_modules', 'node', 'bin')

function packagesAreCurrent() {
  const lock = join(root, 'package-lock.json')
  if (!existsSync(ownNode) || !existsSync(installedPackages)) return false
  if (!haveNativeParts(packagesOf(installedPackages), packagesOf(lock))) return false
  if (existsSync(installedLock)) return readFileSync(installedLock).equals(readFileSync(lock))
  // Somebody has installed them by hand.
  return statSync(installedPackages).mtimeMs >= statSync(lock).mtimeMs
}

const packagesOf = (lockFile) => JSON.parse(readFileSync(lockFile, 'utf8')).packages

/**
 * Native parts are optional packages for one system each, and npm leaves out those that its Node is too old for. Linux has
 * two of each, for its two C libraries, of which one is installed.
 */
function haveNativeParts(installed, locked) {
  const fits = ({ os = [], cpu = [process.arch] }) => os.includes(process.platform) && cpu.includes(process.arch)
  return Object.values(installed).every(({ optionalDependencies = {} }) => {
    const paths = Object.keys(optionalDependencies).map((name) => `node_modules/${name}`)
    const parts = paths.filter((path) => locked[path] && fits(locked[path]))
    return !parts.length || parts.some((path) => installed[path])
  })
}

/** As the `engines` of the native parts in the lock file have it. */
function canInstall(nodeVersion) {
  const [major, minor] = nodeVersion.split('.').map(Number)
  return major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)
}

if (!packagesAreCurrent()) {
  // The Node that runs npm. This script may already have the project's own.
  const [, nodeVersion] = /node\/v(\S+)/.exec(`${process.env.npm_config_user_agent} node/${process.version}`)
  if (!canInstall(nodeVersion)) {
    console.error(
      `This is Node ${nodeVersion}. Installing the packages needs Node 22.12 or later, or 20 from 20.19 on.`,
    )
    process.exit(1)
  }
  console.log('Installing packages ...')
  // The only install script is the one that fetches Node.
  const failed = run('npm', ['ci', '--ignore-scripts=false', '--loglevel=error'])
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
child.on('exit', (code) => process.exit(code === null ? 1 : code))
process.on('SIGTERM', () => child.kill())
// When npm is killed, it only kills the shell that it started, so watch for the parent to go.
const parent = process.ppid
setInterval(() => process.ppid === parent || child.kill(), 500)
