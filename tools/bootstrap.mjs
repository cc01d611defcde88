// What `npm start`, `npm test` and `npm run bench` do first, with whatever Node the machine has: install the packages
// where the lock file has changed, find or install a browser, then run the tool itself with the project's own Node.
import { spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const [tool, ...rest] = process.argv.slice(2)
process.chdir(root)

function run(command, args, options = {}) {
  return spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32', ...options }).status ?? 1
}

function packagesAreCurrent() {
  const installed = join(root, 'node_modules', '.package-lock.json')
  return existsSync(installed) && statSync(installed).mtimeMs >= statSync(join(root, 'package-lock.json')).mtimeMs
}

if (!packagesAreCurrent()) {
  console.log('Installing packages ...')
  const failed = run('npm', ['ci', '--loglevel=error'])
  if (failed) {
    console.error('The packages could not be installed; npm says why above.')
    process.exit(failed)
  }
}

const bin = join(root, 'node_modules', '.bin')
const env = { ...process.env, PATH: `${bin}${delimiter}${process.env.PATH}` }
const browser = run('node', ['tools/browser.ts'], { env })
if (browser) process.exit(browser)
process.exit(run('node', [`tools/${tool}.ts`, ...rest], { env }))
