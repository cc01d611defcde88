// Puts together the folder from which the program runs on a system: the build, its npm packages, and a Node.
import { existsSync } from 'node:fs'
import { chmod, cp, mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { findImports, packageOf, readLock, withDependencies } from './dependencies.ts'
import { collectLicences } from './licences.ts'
import { fetchPackage } from './outside.ts'
import { PRODUCT, VENDOR, type System, type Target } from './product.ts'

/** Of the build's folder: the other builds, and the launchers that hold this machine's path of Node. */
const NOT_PACKED = ['web', 'web-host-env', 'gallery', 'bench', 'tolvane', 'tolvane.cmd']
const NOTICES = 'NOTICE.txt'
const LICENCES = 'LICENSES.txt'
/** Licences stay. */
const FOR_DEVELOPERS = /\.(map|d\.[cm]?ts|tsbuildinfo)$|^((readme|changelog|history)(\.md)?|test|\.github)$/i

const lock = readLock()
export const imports = findImports('dist/main', lock)

export async function assemble(folder: string, system: System | Target) {
  await mkdir(folder, { recursive: true })
  for (const name of await readdir('dist')) {
    if (!NOT_PACKED.includes(name)) await cp(join('dist', name), join(folder, name), { recursive: true })
  }
  await cp(NOTICES, join(folder, NOTICES))
  // The trial, which goes to nobody, runs without a network.
  if ('node' in system) await writeFile(join(folder, LICENCES), await collectLicences(lock))
  const { folderName: name, version } = PRODUCT
  await writeFile(
    join(folder, 'package.json'),
    JSON.stringify({ name, version, type: 'module', main: 'main/index.js' }),
  )
  await Promise.all([copyPackages(folder, system), copyNode(folder, system)])
}

export const nodeName = ({ os }: System) => (os === 'win32' ? 'node.exe' : 'node')

async function copyNode(folder: string, system: System | Target) {
  const source = 'node' in system ? join(await fetchPackage(system.node), 'bin', nodeName(system)) : process.execPath
  const node = join(folder, nodeName(system))
  await cp(source, node, { dereference: true })
  await chmod(node, 0o755)
}

async function copyPackages(folder: string, system: System) {
  const places = withDependencies([...imports.imported.map(packageOf), ...imports.resolved], lock, system)
  for (const place of places) {
    const { version, integrity } = lock[place]!
    const name = place.split('node_modules/').at(-1)
    const source = existsSync(place) ? place : await fetchPackage(`${name}@${version}`, integrity)
    // Nested packages have places of their own.
    const filter = (path: string) => basename(path) !== 'node_modules' && !FOR_DEVELOPERS.test(basename(path))
    await cp(source, join(folder, place), { recursive: true, filter })
  }
  await keepOwnTrayProgram(join(folder, 'node_modules/systray2/traybin'), system)
}

/** The tray's package holds a program for every system, none with the right to run. */
async function keepOwnTrayProgram(folder: string, { os }: System) {
  for (const name of existsSync(folder) ? await readdir(folder) : []) {
    if (name.includes(os === 'win32' ? 'windows' : os)) await chmod(join(folder, name), 0o755)
    else await rm(join(folder, name))
  }
}

/** Writes the script that starts the program on macOS and Linux. `place` leads from it to the assembled folder. */
export function writeLauncher(file: string, place = '.') {
  const script = `#!/bin/sh\nprogram="$(dirname "$0")/${place}"\nexec "$program/node" "$program/main/index.js" "$@"\n`
  return writeFile(file, script, { mode: 0o755 })
}

/** Copies one of the maker's files or folders. Without it the package is still made. */
export async function addVendorFiles(name: string, destination: string, except: string[] = []) {
  const source = join(VENDOR, name)
  if (!existsSync(source)) return console.log(`Not packed, since it isn't there: ${source}`)
  const filter = (path: string) => !except.some((left) => path === join(source, left))
  await cp(source, destination, { recursive: true, filter, verbatimSymlinks: true })
}
