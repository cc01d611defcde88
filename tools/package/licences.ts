// Collects the licences of all that is packed but not written here. Most npm packages are built into the pages, where their
// own licence files can't go along.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Lock } from './dependencies.ts'
import { fetchPackage } from './outside.ts'
import { MACS } from './product.ts'

/** Some packages state their licence in the readme only, and some just its name. */
const PLACES = [/^(licen[cs]e|copying)/i, /^readme/i]

export async function collectLicences(lock: Lock): Promise<string> {
  const packed = Object.entries(lock).filter(([place, { dev }]) => place && !dev && existsSync(place))
  const entries = packed.map(([place, { version, license }]) =>
    entry(`${place.split('node_modules/').at(-1)} ${version} (${license})`, place),
  )
  // Node's licence is the same for every system, but its package for Windows lacks it.
  return [entry('Node.js', await fetchPackage(MACS[0]!.node)), ...entries].join('\n')
}

function entry(title: string, folder: string): string {
  const names = readdirSync(folder)
  const files = PLACES.map((place) => names.filter((name) => place.test(name))).find((found) => found.length) ?? []
  const texts = files.map((name) => readFileSync(join(folder, name), 'utf8').trim())
  return [`${'='.repeat(80)}\n${title}`, ...texts].join('\n\n')
}
