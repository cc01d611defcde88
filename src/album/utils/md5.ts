/** Hashes a file in the page, one chunk at a time, so that a large video never sits in memory whole. */
import { MD5_CHUNK_BYTES } from '../common/bridge'
import { log } from './log'

/** Owned by whoever runs an import. */
export interface ImportOptions {
  isCancelImport?: boolean
  /** The import's progress in MiB; only advanced when present. */
  showHandledSize?: number
}

const MIB = 1024 * 1024
/** Hashing a file counts as half of importing it. */
const HASH_SHARE = 0.5

/** @public */
export class ChunkedMd5 {
  aborted = false
  progress = 0

  /** A cancelled import ends with the digest of the chunks read so far. */
  async md5(
    file: Blob,
    options: ImportOptions | undefined,
    done: (error: string | undefined, digest?: string) => void,
    onProgress?: (progress: number) => void,
  ): Promise<void> {
    this.aborted = false
    this.progress = 0
    const hash = await (await import('hash-wasm')).createMD5()
    const chunks = Math.max(1, Math.ceil(file.size / MD5_CHUNK_BYTES))
    for (let chunk = 0; chunk < chunks; chunk++) {
      const start = chunk * MD5_CHUNK_BYTES
      try {
        hash.update(new Uint8Array(await file.slice(start, start + MD5_CHUNK_BYTES).arrayBuffer()))
      } catch {
        return done('file reader error.')
      }
      this.progress = (chunk + 1) / chunks
      onProgress?.(this.progress)
      if (this.aborted) return done('aborted')
      if (options?.isCancelImport) break
    }
    done(undefined, hash.digest())
  }

  /** Takes effect when the chunk being read ends. */
  abort() {
    this.aborted = true
  }
}

/** The callback through which the hashing of a file of this size advances `showHandledSize`. */
export function hashProgress(size: number, options?: ImportOptions): (progress: number) => void {
  const start = options?.showHandledSize ?? 0
  return (progress) => {
    if (options && 'showHandledSize' in options) options.showHandledSize = start + (progress * size * HASH_SHARE) / MIB
  }
}

/** Rejects with the reader's error text. */
export function getFileMd5(data: Blob | BufferSource, options?: ImportOptions): Promise<string> {
  const file = data instanceof Blob ? data : new Blob([data])
  return new Promise((resolve, reject) => {
    const done = (error?: string, digest = '') => (error ? reject(error) : resolve(digest))
    new ChunkedMd5().md5(file, options, done, hashProgress(file.size, options)).catch((error) => {
      log(`getFileMd5 error: ${error}`, 'error')
      reject(error)
    })
  })
}
