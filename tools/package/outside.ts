// What packaging needs from outside the repository: the system's tools, and npm packages made for other systems.
import { execFile, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readFile, rename, rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'

const CACHE = resolve('.cache/packages')
const FETCH_MS = 300_000

/** Something can't be had on this machine or at this moment. It is no fault of the program. */
export class Unavailable extends Error {}

/** Rejects with the command's own words. */
export async function run(command: string, args: string[], options: object = {}): Promise<string> {
  const { stdout } = await promisify(execFile)(command, args, { encoding: 'utf8', ...options }).catch((error) => {
    throw new Error(`${error.message}\n${error.stdout}`)
  })
  return stdout
}

/** Makes sure that a tool is there: installs it where the system allows it, and otherwise says which is needed. */
export function needTool(command: string, packageName: string) {
  const isThere = () => !spawnSync(command, ['--version']).error
  if (!isThere() && process.platform === 'linux' && process.getuid?.() === 0) {
    console.log(`Installing ${packageName} ...`)
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    for (const args of [['update'], ['install', '-y', packageName]]) spawnSync('apt-get', args, { env })
  }
  if (!isThere()) throw new Unavailable(`${command} is missing. Install the package "${packageName}".`)
}

const fetched = new Map<string, Promise<string>>()

/** Returns the folder of "name@version", which is fetched once. `integrity` is the lock file's. */
export function fetchPackage(spec: string, integrity?: string): Promise<string> {
  if (!fetched.has(spec)) fetched.set(spec, fetchToCache(spec, integrity))
  return fetched.get(spec)!
}

async function fetchToCache(spec: string, integrity?: string): Promise<string> {
  const folder = join(CACHE, spec.replace('/', '+'))
  if (existsSync(folder)) return folder
  console.log(`Fetching ${spec} ...`)
  await mkdir(CACHE, { recursive: true })
  const cwd = await mkdtemp(join(CACHE, '.fetch-'))
  try {
    const options = { cwd, timeout: FETCH_MS, shell: process.platform === 'win32' }
    const said = await run('npm', ['pack', spec, '--loglevel=error', '--prefer-offline'], options).catch((error) => {
      throw new Unavailable(`${spec} could not be fetched: ${error.message}`)
    })
    const archive = said.trim().split('\n').at(-1)!
    const digest = `sha512-${await sha512Of(join(cwd, archive))}`
    if (integrity && digest !== integrity) throw new Error(`${spec} is not what the lock file names`)
    await run('tar', ['-xzf', archive], { cwd })
    await rename(join(cwd, 'package'), folder)
    return folder
  } finally {
    await rm(cwd, { recursive: true, force: true })
  }
}

/** In Base64. */
export const sha512Of = async (path: string) =>
  createHash('sha512')
    .update(await readFile(path))
    .digest('base64')
