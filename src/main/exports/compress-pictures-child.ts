/**
 * A program of its own, since decoding large pictures would stop the main process: scales the pictures it is sent to one
 * width, and ends. One that is no picture is given back as it is.
 */
import { existsSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { extname, join } from 'node:path'
import sharp, { type FormatEnum } from 'sharp'

export interface CompressRequest {
  urls: string[]
  outputDir: string
  /** Pictures stay here until they are complete. */
  unfinishedDir: string
}

export type CompressMessage = { type: 'info'; value: string } | { type: 'result'; value: string[] }

/** The exit code for success. */
const DONE = 2

const WIDTH = 1080
const JPEG_QUALITY = 60
/** Time for the last message to be sent. */
const END_AFTER_MS = 500

/** File extensions that differ from the name of their format. */
const KINDS: Record<string, string> = { jpg: 'jpeg', jpe: 'jpeg', jfif: 'jpeg', tif: 'tiff' }
const KNOWN = ['jpeg', 'png', 'webp', 'gif', 'tiff', 'avif', 'bmp', 'heic', 'heif', 'svg']

const send = (message: CompressMessage) => process.send?.(message)
const info = (text: string) => send({ type: 'info', value: `imagesCompress_process ${text}` })
const endSoon = () => setTimeout(() => process.exit(DONE), END_AFTER_MS)

function kindOf(path: string): string {
  const ending = extname(path).slice(1).toLowerCase()
  const kind = KINDS[ending] ?? ending
  return KNOWN.includes(kind) ? kind : 'png'
}

async function compress(path: string, index: number, { outputDir, unfinishedDir }: CompressRequest): Promise<string> {
  if (!existsSync(path)) return path
  const kind = kindOf(path)
  const name = `${index}-${Date.now()}-${Math.ceil(Math.random() * 100)}.${kind}`
  const [unfinished, output] = [join(unfinishedDir, name), join(outputDir, name)]
  try {
    const quality = kind === 'jpeg' ? { quality: JPEG_QUALITY } : {}
    await sharp(path)
      .autoOrient()
      .resize({ width: WIDTH })
      .toFormat(kind as keyof FormatEnum, quality)
      .toFile(unfinished)
    await rename(unfinished, output)
    return output
  } catch (error) {
    info(`error ===>${(error as Error).message}`)
    return path
  }
}

process.on('uncaughtException', ({ message }) => {
  info(`uncaughtException ===>${message}`)
  endSoon()
})

// The parent has gone, so nobody needs the pictures.
process.on('disconnect', () => process.exit())

process.on('message', async (request: CompressRequest) => {
  info(`message ====>${JSON.stringify(request)}`)
  let value = request.urls
  try {
    value = await Promise.all(request.urls.map((path, index) => compress(path, index, request)))
    info(`result ====>${JSON.stringify(value)}`)
  } catch (error) {
    info(`error ===>${(error as Error).message}`)
  }
  send({ type: 'result', value })
  endSoon()
})

info(`ready ====> pid==>${process.pid}`)
