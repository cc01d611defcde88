/** Scales pictures down in a child process, one for each request, into a folder that the page has removed later. */
import { existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { appPaths } from '@/platform/main/app-paths'
import { startProgram } from '@/platform/main/commands'
import { temporaryPath } from '@/platform/main/temporary-paths'
import type { BridgeHandlers } from '@/base/main/bridge'
import { safeFileName } from '@/base/main/file-name'
import type { CompressMessage, CompressRequest } from './compress-pictures-child'

/** The child's exit code for success. */
const DONE = 2

/**
 * The id comes from the page, so it is made a plain file name before it becomes part of a path.
 */
const tempFolder = (tempId: string) => join(appPaths.userData, 'temp', safeFileName(tempId))

export const pictureOperations: BridgeHandlers<'common'> = {
  async imagesCompress({ imgUrls, tempId }, reply) {
    // An empty list is answered without making a folder or starting a child.
    if (!imgUrls.length) return reply({ code: 0, msg: 'success', data: [] })
    try {
      const outputDir = tempFolder(tempId)
      __log.info(`imagesCompress === outputDir:${outputDir}`)
      reply({ code: 0, msg: 'success', data: await compress(imgUrls, outputDir) })
    } catch (error) {
      const { message } = error as Error
      __log.error(`imagesCompress === catch:${message}`)
      reply({ code: 1, msg: message })
    }
  },

  async clearTemp({ tempId }, reply) {
    // With `force` a folder that doesn't exist counts as removed. Other failures become false, so
    // the page gets an answer either way.
    const isRemoved = rm(tempFolder(tempId), { recursive: true, force: true }).then(
      () => true,
      () => false,
    )
    reply(await isRemoved)
  },
}

/**
 * The child writes each picture to a temporary folder and renames it into `outputDir` when
 * complete, so no half-written picture appears there.
 */
async function compress(urls: string[], outputDir: string): Promise<string[]> {
  const unfinished = temporaryPath(outputDir)
  try {
    await mkdir(unfinished.path, { recursive: true })
    // The `await` matters: without it `finally` would remove the folder while the child is still
    // writing to it.
    return await runChild({ urls, outputDir, unfinishedDir: unfinished.path })
  } finally {
    await unfinished.remove()
  }
}

/**
 * Settles once, by whichever comes first: the child's result or its exit.
 */
function runChild(request: CompressRequest): Promise<string[]> {
  return new Promise((resolve, reject) => {
    const child = startProgram(process.execPath, [childProgram()], {
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      windowsHide: true,
    })
    // Without a channel the request can't be sent and no result can arrive.
    if (!child.channel) {
      child.kill('SIGINT')
      return reject(new Error('进程启动失败'))
    }
    child.on('message', (message: CompressMessage) => {
      if (message.type === 'result') resolve(message.value)
      else __log.info(`imagesCompress_process info==${message.value}`)
    })
    child.on('error', ({ message }) => {
      __log.error(`imagesCompress_process error==> ${message}`)
      child.kill('SIGINT')
    })
    child.on('exit', (code, signal) => {
      // The code only decides whether the exit is logged.
      if (code !== DONE) {
        __log.error(`imagesCompress_process exit==> code: ${code} = signal: ${signal} = killed: ${child.killed}`)
      }
      // Has no effect after a result, which the child sends about 500 ms before it exits. It
      // counts when the child ends without one, whatever its code.
      reject(new Error('进程异常退出'))
    })
    // Sent last, when the listeners for its outcome are in place.
    child.send(request)
  })
}

/** Beside this file in the source; in a build beside the entry, which may lie one folder above. */
function childProgram(): string {
  const places = ['./compress-pictures-child.ts', './compress-pictures-child.js', '../compress-pictures-child.js']
  return places.map((place) => fileURLToPath(new URL(place, import.meta.url))).find((path) => existsSync(path))!
}
