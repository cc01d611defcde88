// Finds the npm packages that the built main process needs on a system: those that it imports, and theirs in turn.
import { existsSync, globSync, readFileSync } from 'node:fs'
import { isBuiltin } from 'node:module'
import { join } from 'node:path'
import ts from 'typescript'
import { THIS_SYSTEM, type System } from './product.ts'

export interface Locked {
  version: string
  integrity?: string
  license?: string
  dev?: boolean
  os?: string[]
  cpu?: string[]
  dependencies?: Record<string, string>
  optionalDependencies?: Record<string, string>
}

/** By place, such as "node_modules/a/node_modules/b". */
export type Lock = Record<string, Locked>

/** A file that is looked up in a package and not imported, as the tray's program is. */
const RESOLVED = /\.resolve\(\s*["'`]([@\w][^"'`$]*)/g

export const readLock = (): Lock => JSON.parse(readFileSync('package-lock.json', 'utf8')).packages

export const packageOf = (specifier: string) =>
  specifier
    .split('/')
    .slice(0, specifier.startsWith('@') ? 2 : 1)
    .join('/')

/** What the scripts in a folder import from packages, and the packages in which they only look up files. */
export function findImports(folder: string, lock: Lock): { imported: string[]; resolved: string[] } {
  const scripts = globSync('**/*.{js,mjs,cjs}', { cwd: folder }).map((file) => readFileSync(join(folder, file), 'utf8'))
  const imported = scripts
    .flatMap((script) => ts.preProcessFile(script, true, true).importedFiles.map(({ fileName }) => fileName))
    .filter((specifier) => !specifier.startsWith('.') && !isBuiltin(specifier))
  // `path.resolve` and `Promise.resolve` match too.
  const own = { ...lock['']?.dependencies, ...lock['']?.optionalDependencies }
  const resolved = scripts
    .flatMap((script) => [...script.matchAll(RESOLVED)].map(([, specifier]) => packageOf(specifier!)))
    .filter((name) => name in own)
  return { imported: [...new Set(imported)], resolved: [...new Set(resolved)] }
}

/** The places of these packages and of all that they depend on. */
export function withDependencies(names: string[], lock: Lock, system: System): string[] {
  const places = new Set<string>()

  function add(name: string, from: string, isOptional: boolean) {
    const place = locate(name, from, lock)
    if (isOptional && !(place && fits(place, lock[place]!, system))) return
    if (!place || lock[place]!.dev) throw new Error(`The program imports ${name}, which is not among its dependencies`)
    if (places.has(place)) return
    places.add(place)
    const { dependencies = {}, optionalDependencies = {} } = lock[place]!
    for (const next of Object.keys({ ...dependencies, ...optionalDependencies }))
      add(next, place, next in optionalDependencies)
  }

  for (const name of names) add(name, '', false)
  return [...places]
}

/** As Node does: in the package's own `node_modules`, then in those above it. */
function locate(name: string, from: string, lock: Lock): string | undefined {
  const place = `${from && `${from}/`}node_modules/${name}`
  if (place in lock) return place
  return from ? locate(name, from.slice(0, Math.max(0, from.lastIndexOf('/node_modules/'))), lock) : undefined
}

function fits(place: string, { os, cpu }: Locked, system: System): boolean {
  // For this machine npm has chosen already, also between the C libraries of Linux.
  if (system === THIS_SYSTEM) return existsSync(place)
  return (os?.includes(system.os) ?? true) && (cpu?.includes(system.cpu) ?? true)
}
