/** Holds the order of the source folders: each imports only from those before it, and no files import each other. */
import { globSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'
import { expect, test } from 'vitest'

/** From the ground up. Folders on one line may import from each other. */
const LAYERS = [
  ['lang'],
  ['platform'],
  ['base'],
  ['protocol'],
  ['data'],
  ['analytics'],
  ['state'],
  ['ui-kit'],
  ['helper-programs', 'sync'],
  ['connection'],
  ['mirror', 'calendar', 'album', 'notes', 'editor-plugins', 'upgrade'],
  ['screens'],
  ['shell', 'main'],
]

/** Tests, their support files and the gallery put several layers together. */
const NOT_IN_THE_PROGRAM = /\.test\.ts$|\/testing\/|\/gallery\//

const files = globSync('src/**/*.{ts,vue}')
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => !NOT_IN_THE_PROGRAM.test(file))

const layerOf = (path: string) => LAYERS.findIndex((folders) => folders.includes(path.split('/')[1]!))

const importsOf = (file: string) => importsIn(readFileSync(file, 'utf8'), file)

function importsIn(source: string, file: string): string[] {
  const found = source.matchAll(/(?:from |import ?\(?)'((?:@|\.\.?)\/[^']+)'/g)
  return [...found].map(([, path]) => (path!.startsWith('@') ? `src${path!.slice(1)}` : posix.join(file, '..', path!)))
}

test('no folder imports from one that stands on it', () => {
  expect(files.filter((file) => layerOf(file) === -1)).toEqual([])

  const upwards = files.flatMap((file) =>
    importsOf(file)
      .filter((path) => path.startsWith('src/') && layerOf(path) > layerOf(file))
      .map((path) => `${file} imports ${path}`),
  )
  expect(upwards).toEqual([])
})

/** Types are left out: they only say what a module is given, and are gone when the program runs. */
function neededBy(file: string): string[] {
  const withoutTypes = readFileSync(file, 'utf8').replaceAll(/^(?:import|export) type .+?from '[^']+'$/gms, '')
  return importsIn(withoutTypes, file).flatMap((path) => {
    const found = [path, `${path}.ts`, `${path}/index.ts`].find((each) => files.includes(each))
    return found && found !== file ? found : []
  })
}

test('no files need each other in a circle, not even on first use', () => {
  const left = new Map(files.map((file) => [file, neededBy(file)]))
  // A file that needs none of those left, or that none of them needs, is in no circle.
  for (let before = Infinity; left.size < before;) {
    before = left.size
    for (const [file, others] of left) if (!others.some((other) => left.has(other))) left.delete(file)
    const wanted = new Set([...left.values()].flat())
    for (const file of left.keys()) if (!wanted.has(file)) left.delete(file)
  }
  expect([...left.keys()]).toEqual([])
})
