/** The MD5 of a file, a part of one, or a picture. The page keeps drawing while it is computed. */
import * as files from '@/platform/files'

const CHUNK_BYTES = 2 * 1024 * 1024

/** In lower-case hexadecimal. Rejects when the bytes can't be read. */
export async function getFileCheckSum(data: Blob): Promise<string> {
  const path = await files.pathIfLarge(data)
  if (path) return files.md5(path)
  const hash = await (await import('hash-wasm')).createMD5()
  for (let at = 0; at < data.size; at += CHUNK_BYTES) {
    hash.update(new Uint8Array(await data.slice(at, at + CHUNK_BYTES).arrayBuffer()))
  }
  return hash.digest()
}
