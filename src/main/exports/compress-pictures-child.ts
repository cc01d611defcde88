/**
 * A program of its own, since decoding large pictures would stop the main process: scales the pictures it is sent to one
 * width, and ends. One that is no picture is given back as it is.
 */
import { existsSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { extname, join } from 'node:path'
import sharp, { type FormatEnum } from 'sharp'

export interface CompressRequest {
  urls: string[]
  outputDir: string
}

export type CompressMessage = { type: 'info'; value: string } | { type: 'result'; value: string[] }

/** How this program ends when it has done its work. */
const DONE = 2

const WIDTH = 1080
const JPEG_QUALITY = 60
/** The last message must have left by then. */
const END_AFTER_MS = 500

/** The kinds of picture whose files have other endings than their names. */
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

async function compress(path: string, index: number, folder: string): Promise<string> {
  if (!existsSync(path)) return path
  const kind = kindOf(path)
  const output = join(folder, `${index}-${Date.now()}-${Math.ceil(Math.random() * 100)}.${kind}`)
  const unfinished = `${output}.part`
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
    await rm(unfinished, { force: true })
    return path
  }
}

process.on('uncaughtException', ({ message }) => {
  info(`uncaughtException ===>${message}`)
  endSoon()
})

process.on('message', async ({ urls, outputDir }: CompressRequest) => {
  info(`message ====>${JSON.stringify({ urls, outputDir })}`)
  let value = urls
  try {
    value = await Promise.all(urls.map((path, index) => compress(path, index, outputDir)))
    info(`result ====>${JSON.stringify(value)}`)
  } catch (error) {
    info(`error ===>${(error as Error).message}`)
  }
  send({ type: 'result', value })
  endSoon()
})

info(`ready ====> pid==>${process.pid}`)
