// Writes the document by which an update feed announces a package. Whoever publishes it adds the release notes.
import { stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { sha512Of } from './outside.ts'
import { PRODUCT } from './product.ts'

/** Returns a line about the package. */
export async function writeFeedDocument(file: string): Promise<string> {
  const { size } = await stat(file)
  const release = {
    version: PRODUCT.version,
    upgradeWay: 1,
    files: { size },
    releaseNotes: '{}',
    path: basename(file),
    sha512: await sha512Of(file),
  }
  await writeFile(join(dirname(file), 'latest.json'), `${JSON.stringify(release, undefined, 2)}\n`)
  return `${file} (${Math.round(size / 2 ** 20)} MB)`
}
