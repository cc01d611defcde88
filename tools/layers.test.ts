/** Holds the order of the source folders: each imports only from those before it. */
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
const NOT_IN_THE_PROGRAM = /\.test\.ts$|\/test-[\w-]+\.ts$|\/testing\/|\/gallery\//

const layerOf = (path: string) => LAYERS.findIndex((folders) => folders.includes(path.split('/')[1]!))

function importsOf(file: string): string[] {
  const found = readFileSync(file, 'utf8').matchAll(/(?:from |import ?\(?)'((?:@|\.\.?)\/[^']+)'/g)
  return [...found].map(([, path]) => (path!.startsWith('@') ? `src${path!.slice(1)}` : posix.join(file, '..', path!)))
}

test('no folder imports from one that stands on it', () => {
  const files = globSync('src/**/*.{ts,vue}')
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => !NOT_IN_THE_PROGRAM.test(file))
  expect(files.filter((file) => layerOf(file) === -1)).toEqual([])

  const upwards = files.flatMap((file) =>
    importsOf(file)
      .filter((path) => path.startsWith('src/') && layerOf(path) > layerOf(file))
      .map((path) => `${file} imports ${path}`),
  )
  expect(upwards).toEqual([])
})
